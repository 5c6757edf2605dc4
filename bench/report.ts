/** Past `console.log`, which the benchmarks silence. */
export function print(line: string): void {
  process.stdout.write(`${line}\n`);
}

/** Prints a figure with its limit, and lets the run fail when it is above it or was never measured. */
export function judge(what: string, value: number, most: number): void {
  print(`${what}: ${value.toFixed(2)} (at most ${most})`);
  if (!(value <= most)) process.exitCode = 1;
}
