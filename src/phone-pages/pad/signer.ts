import { isSignId } from "../../shared/phone.ts";

/** Private browsing may refuse every use of the storage. */
function stored<Result>(use: (storage: Storage) => Result): Result | undefined {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}

const newClientId = () => `id${Date.now().toString(36)}${Math.random().toString(36).slice(2, 12)}`;

/** Who this phone is in one collection, and whether it has signed; both outlast a reload. */
export function createSigner(collection: string) {
  const idKey = `ql-sign-${collection}`;
  const doneKey = `${idKey}-done`;
  let id = "";
  let submitted = stored((storage) => storage.getItem(doneKey)) === "1";

  return {
    clientId(): string {
      id ||= stored((storage) => storage.getItem(idKey)) ?? "";
      if (!isSignId(id)) id = newClientId();
      stored((storage) => storage.setItem(idKey, id));
      return id;
    },
    hasSubmitted: () => submitted,
    setSubmitted(value: boolean): void {
      submitted = value;
      stored((storage) => (value ? storage.setItem(doneKey, "1") : storage.removeItem(doneKey)));
    },
  };
}
