/** "18,204", grouped as people do it in their language. */
export function showCount(number: number): string {
  // Asked for, as a system without a language would write none.
  return number.toLocaleString(undefined, { useGrouping: true });
}

/** "1 file", "18,204 files"; `many` is for what takes more than an "s". */
export function counted(number: number, one: string, many = `${one}s`): string {
  return `${showCount(number)} ${number === 1 ? one : many}`;
}

const UNITS = ["B", "KB", "MB", "GB", "TB"];

/** "68 B", "4.1 MB"; in no larger unit than `largest`. */
export function showSize(bytes: number, largest = "TB"): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return "0 B";
  let unit = 0;
  while (bytes >= 1024 && UNITS[unit] !== largest) {
    bytes /= 1024;
    unit++;
  }
  return `${unit === 0 ? bytes : bytes.toFixed(1)} ${UNITS[unit]}`;
}

/** A share from 0 to 1: "37%", or "under 1%". */
export function showShare(share: number): string {
  const percent = share * 100;
  return percent > 0 && percent < 1 ? "under 1%" : `${Math.round(percent)}%`;
}
