import { listen } from "./call";
import { createStore } from "./store";

const STILL_AFTER_MS = 60_000;
const INPUTS = ["pointermove", "pointerdown", "keydown", "wheel", "touchstart"];

/** Whether anybody is likely to look: `away` without focus or out of sight, `still` when away or without any input for a
 * minute. Pages rest their animations and what costs power while the window is still; the root element carries
 * `data-away` and `data-still` for the style sheets. */
export const stillness = createStore({ away: false, still: false }, () => ({}));

export function watchStillness() {
  let focused = document.hasFocus();
  let lastInput = performance.now();
  let timer = 0;

  function update() {
    const away = !focused || document.hidden;
    const left = lastInput + STILL_AFTER_MS - performance.now();
    const still = away || left <= 0;
    document.documentElement.toggleAttribute("data-away", away);
    document.documentElement.toggleAttribute("data-still", still);
    stillness.set({ away, still });
    clearTimeout(timer);
    if (!still) timer = window.setTimeout(update, left);
  }

  function input() {
    lastInput = performance.now();
    if (stillness.get().still) update();
  }

  function focus(now: boolean) {
    focused = now;
    update();
  }

  for (const type of INPUTS) addEventListener(type, input, { capture: true, passive: true });
  addEventListener("focus", () => focus(true));
  addEventListener("blur", () => focus(false));
  document.addEventListener("visibilitychange", update);
  listen("window://focus", focus);
  update();
}
