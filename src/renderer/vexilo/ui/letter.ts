/** The letter that a key writes, or has on an English keyboard where it writes none of the 26. */
export const letterOf = ({ key, code }: KeyboardEvent): string =>
  /^[a-z]$/i.test(key) ? key.toUpperCase() : code.replace(/^Key/, "");
