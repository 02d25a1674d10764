/** Gives whole numbers from 0 to below the one that it is called with, always the same ones for the same seed. */
export function randomNumbers(seed) {
  return (below) => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
    return Math.floor((seed / 2 ** 32) * below);
  };
}
