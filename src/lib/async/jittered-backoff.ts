/**
 * A whole number of milliseconds between half the base and the base, so that many devices that failed together
 * don't come back together.
 */
export function jitteredBackoffMs(baseMs: number, random: () => number = Math.random): number {
  const low = Math.floor(baseMs / 2);
  const share = Math.min(Math.max(random(), 0), 0.999999999);
  return low + Math.floor(share * (baseMs - low + 1));
}
