import { expect, it } from 'vitest';
import { runSeeds } from './sync-simulation/run-seeds';

/**
 * Several devices and the server live through a day in which everything goes wrong that can. Afterwards nothing may be
 * lost, doubled or different anywhere. A run that failed is repeated, with all that happened in it, by its seed:
 *
 *   SEED=123 npx vitest run test/sync-simulation.test.ts
 *
 * SEEDS=3000 FROM=5000000 runs so many that nobody has seen yet.
 */
const { SEED, SEEDS = '40', FROM = '1' } = process.env;
const seeds = SEED ? [Number(SEED)] : Array.from({ length: Number(SEEDS) }, (_, index) => Number(FROM) + index);

it(
  `keeps all devices and the server in step (${SEED ? `seed ${SEED}` : `${SEEDS} seeds`})`,
  async () => {
    const failed = await runSeeds(seeds);
    if (SEED) for (const { history } of failed) console.log(history.join('\n'));
    expect(failed.map(({ seed, faults }) => ({ SEED: seed, faults: faults.slice(0, 20) }))).toEqual([]);
  },
  Math.max(600_000, seeds.length * 4000),
);
