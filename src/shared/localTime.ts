import { twoDigits } from "./twoDigits.ts";

/** Year, month and day, and hours, minutes and seconds, each with its leading zeros. */
export const localTime = (now = new Date()) => ({
  date: [String(now.getFullYear()).padStart(4, "0"), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())],
  time: [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits),
});

/** Local time as "20260131-0905", for default file names. */
export function minuteStamp(now = new Date()): string {
  const { date, time } = localTime(now);
  return `${date.join("")}-${time.slice(0, 2).join("")}`;
}
