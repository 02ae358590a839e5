const two = (value: number) => String(value).padStart(2, "0");

/** Year, month and day, and hours, minutes and seconds, each with its leading zeros. */
export const localTime = (now = new Date()) => ({
  date: [String(now.getFullYear()).padStart(4, "0"), two(now.getMonth() + 1), two(now.getDate())],
  time: [now.getHours(), now.getMinutes(), now.getSeconds()].map(two),
});

/** Local time as "20260131-0905", for default file names. */
export function minuteStamp(now = new Date()): string {
  const { date, time } = localTime(now);
  return `${date.join("")}-${time.slice(0, 2).join("")}`;
}
