const two = (value: number) => String(value).padStart(2, "0");

/** Local time as "20260131-0905", for default file names. */
export function minuteStamp(time = new Date()): string {
  const day = `${String(time.getFullYear()).padStart(4, "0")}${two(time.getMonth() + 1)}${two(time.getDate())}`;
  return `${day}-${two(time.getHours())}${two(time.getMinutes())}`;
}
