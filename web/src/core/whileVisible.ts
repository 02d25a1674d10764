/** Does something now and every few milliseconds, but only while the window can be seen, until the returned function is
 * called. A window that comes back into sight has it done at once. */
export function whileVisible(act: () => unknown, everyMs: number): () => void {
  const look = () => {
    if (!document.hidden) void act();
  };
  look();
  const timer = setInterval(look, everyMs);
  document.addEventListener("visibilitychange", look);
  return () => {
    clearInterval(timer);
    document.removeEventListener("visibilitychange", look);
  };
}
