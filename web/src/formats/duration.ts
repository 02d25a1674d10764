/** "1h 12m 5s", "2m 14s", "9s" or "under 1s". */
export function showDuration(seconds: number): string {
  if (seconds < 1) return "under 1s";
  const whole = Math.floor(seconds);
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor(whole / 60) % 60;
  return `${hours ? `${hours}h ` : ""}${hours || minutes ? `${minutes}m ` : ""}${whole % 60}s`;
}
