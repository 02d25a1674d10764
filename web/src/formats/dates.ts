const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];

/** A date as the core wrote it, "2025-03-07 08:02:00" for one. */
type When = string | Date | null | undefined;
/** What a text without a zone of its own means. The shown date is always local. */
type Zone = "local" | "utc";

/** "07-Mar-2025". A text that is no date is shown as it is, and nothing as "Unknown"; so below. */
export function showDate(when: When, zone?: Zone): string {
  return show(when, zone, day);
}

/** The same for a day that is one everywhere, such as a birthday: whatever follows it in the text doesn't count. */
export function showDay(day: string): string {
  const date = /^\d{4}-\d\d-\d\d/.exec(day);
  return date ? showDate(date[0]) : day;
}

/** "8:02 am" */
export function showTime(when: When, zone?: Zone): string {
  return show(when, zone, time);
}

/** "07-Mar-2025, 8:02 am" */
export function showDateAndTime(when: When, zone?: Zone): string {
  return show(when, zone, (date) => `${day(date)}, ${time(date)}`);
}

function show(when: When, zone: Zone = "local", write: (date: Date) => string): string {
  if (!when) return "Unknown";
  const date = when instanceof Date ? when : readDate(when, zone);
  return Number.isNaN(date.getTime()) ? String(when) : write(date);
}

/** Invalid for a text that is none. */
export function readDate(text: string, zone: Zone = "local"): Date {
  const parts = /^(\d{4}-\d\d-\d\d)(?:[ T](\d\d:\d\d(?::\d\d)?))?$/.exec(text.trim());
  return new Date(parts ? `${parts[1]}T${parts[2] ?? "00:00"}${zone === "utc" ? "Z" : ""}` : text);
}

/** The time of day that a person typed, "8:30 pm" or "20:30", as "20:30". Null for anything else. */
export function readTime(text: string): string | null {
  const parts = /^(\d+)(?:\s*:\s*(\d+))?\s*(?:([ap])\.?m\.?)?$/i.exec(text.trim());
  if (!parts) return null;
  const [, hour, minute, half] = parts;
  const [hours, minutes] = [Number(hour), Number(minute ?? 0)];
  const isTime = half ? hours >= 1 && hours <= 12 : minute !== undefined && hours < 24;
  if (!isTime || minutes > 59) return null;
  const afterNoon = half?.toLowerCase() === "p" ? 12 : 0;
  return `${twoDigits(half ? (hours % 12) + afterNoon : hours)}:${twoDigits(minutes)}`;
}

function day(date: Date): string {
  return `${twoDigits(date.getDate())}-${MONTHS[date.getMonth()]}-${date.getFullYear()}`;
}

function time(date: Date): string {
  const hours = date.getHours();
  return `${hours % 12 || 12}:${twoDigits(date.getMinutes())} ${hours < 12 ? "am" : "pm"}`;
}

function twoDigits(number: number): string {
  return String(number).padStart(2, "0");
}

/** Whether a text of the core is a date. */
export function isDate(text: string): boolean {
  return !Number.isNaN(readDate(text).getTime());
}

const MINUTE_MS = 60_000;

/** How long ago something was: "just now", "12 min ago", "2 h ago", "yesterday" or "9 days ago". */
export function showAge(when: string | Date, now = new Date()): string {
  const date = when instanceof Date ? when : readDate(when);
  if (Number.isNaN(date.getTime())) return "at an unknown time";
  const minutes = Math.round((now.getTime() - date.getTime()) / MINUTE_MS);
  if (minutes < 1) return "just now";
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.round(minutes / 60);
  if (hours < 24) return `${hours} h ago`;
  const days = Math.round(hours / 24);
  return days === 1 ? "yesterday" : `${days} days ago`;
}
