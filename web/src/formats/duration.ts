/** "1h 12m 5s", "2m 14s", "9s" or "under 1s". */
export function showDuration(seconds: number): string {
  if (seconds < 1) return "under 1s";
  const whole = Math.floor(seconds);
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor(whole / 60) % 60;
  return `${hours ? `${hours}h ` : ""}${hours || minutes ? `${minutes}m ` : ""}${whole % 60}s`;
}

const MINUTE_MS = 60_000;

/** In whole minutes: "0m", "under 1m", "45m" or "1h 05m". */
export function showMinutes(milliseconds: number): string {
  const minutes = Math.floor(milliseconds / MINUTE_MS);
  if (minutes < 1) return milliseconds > 0 ? "under 1m" : "0m";
  if (minutes < 60) return `${minutes}m`;
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, "0")}m`;
}
