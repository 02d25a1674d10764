import { setTimeout as wait } from "node:timers/promises";

/** Asks again and again until the answer is truthy, and gives that; after a minute it fails with the last one. */
export async function until(what, ask, seconds = 60) {
  const deadline = Date.now() + seconds * 1000;
  for (;;) {
    let answer;
    try {
      answer = await ask();
    } catch (error) {
      if (Date.now() > deadline) throw error;
    }
    if (answer) return answer;
    if (Date.now() > deadline) throw new Error(`waited in vain until ${what}`);
    await wait(20);
  }
}
