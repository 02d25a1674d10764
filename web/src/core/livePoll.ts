import { stillness } from "./stillness";

const IN_USE_MS = 2000;
const AT_REST_MS = 10_000;

/** Does something again and again for figures that people watch, until the returned function is called: often while the
 * window is in use, seldom while it rests, and never while it can't be seen. */
export function livePoll(act: () => Promise<unknown>): () => void {
  let timer = 0;
  let acting = false;
  let ended = false;

  async function turn() {
    clearTimeout(timer);
    if (acting || ended) return;
    acting = true;
    if (!document.hidden) await act();
    acting = false;
    wait();
  }
  function wait() {
    if (!ended) timer = window.setTimeout(turn, stillness.get().still ? AT_REST_MS : IN_USE_MS);
  }

  wait();
  const unsubscribe = stillness.subscribe(() => {
    if (!stillness.get().still) void turn();
  });
  return () => {
    ended = true;
    clearTimeout(timer);
    unsubscribe();
  };
}
