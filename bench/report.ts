/** Past `console.log`, which the benchmarks silence. */
export function print(line: string): void {
  process.stdout.write(`${line}\n`);
}

/** Prints a figure with its limit, and lets the run fail when it is above it or was never measured. */
export function judge(what: string, value: number, most: number): void {
  print(`${what}: ${value.toFixed(2)} (at most ${most})`);
  if (!(value <= most)) process.exitCode = 1;
}

/** The best round counts: whatever else the machine does only ever adds time. */
export async function bestMs(rounds: number, work: (round: number) => Promise<unknown>): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    await work(round);
    best = Math.min(best, performance.now() - start);
  }
  return best;
}
