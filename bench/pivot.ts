/**
 * Folding a group and sorting by a measure in the largest pivot: 20,000 rows by 12 columns.
 * Run: npx tsx bench/pivot.ts
 */
import { buildPivotCubeView, type PivotCubeInput, type PivotCubeRow } from '@/lib/reports/merchant/pivot/cube';
import { bestMs, judge, print } from './report';

const ROWS = 20_000;
/**
 * 20,000 rows over 50 outlets make 400 rows in each group that is folded.
 */
const OUTLETS = 50;
const MOST_MS = 100;
/** So many rows are in sight, and have their cells worked out. */
const IN_SIGHT = 25;

const categories = Array.from({ length: 12 }, (_, index) => `Category ${index}`);
const columns = categories.map((name) => ({ key: `${name}:net_merchandise`, header: `${name} / net_merchandise` }));

/**
 * The person differs in each row, so no two rows share a key. Nothing is random: all runs work on
 * the same figures.
 */
const rows = Array.from({ length: ROWS }, (_, index): PivotCubeRow => {
  const [store, person] = [`Outlet ${index % OUTLETS}`, `Person ${index}`];
  // Row 1 gets 7, 138 and 269 cents in its first three columns; the remainder keeps each cell
  // below 9000.
  const sums = columns.map(({ key }, at) => [key, (index * 7 + at * 131) % 9000] as const);
  // Added up from the cells, so that a row's total agrees with its columns.
  const net = sums.reduce((total, [, cents]) => total + cents, 0);
  const whole = { net_merchandise_cents: net, tx_count: 1 + (index % 40), units: index % 300 };
  return { row_key: `${store}|${person}`, store, person, ...Object.fromEntries(sums), ...whole };
});
const cube: PivotCubeInput = {
  rowDims: ['store', 'person'],
  colDims: ['category'],
  measures: ['net_merchandise', 'tx_count', 'units'],
  columns,
  rows,
  formatMoney: (cents) => `₵${(cents / 100).toFixed(2)}`,
};

/**
 * Reads the cells within the timed work. A row needs more cells than the 12 category columns, or
 * the run stops.
 */
async function draw(change: Partial<PivotCubeInput>): Promise<void> {
  const view = buildPivotCubeView({ ...cube, ...change });
  for (const row of view.rows.slice(0, IN_SIGHT)) if (row.cells.length <= columns.length) throw new Error('No sums.');
}

print(`the first look: ${(await bestMs(1, () => draw({}))).toFixed(0)} ms`);
/**
 * Folds another outlet in each round, so that no round repeats the one before.
 */
const fold = (round: number) => draw({ collapsedGroups: new Set([`Outlet ${round}`]) });
judge('a group folded, ms', await bestMs(5, fold), MOST_MS);
/**
 * Rounds 0 to 3 sort by net descending, units descending, net ascending and units ascending.
 */
const sort = (round: number) =>
  draw({ sort: { measure: round % 2 ? 'units' : 'net_merchandise', direction: round < 2 ? 'desc' : 'asc' } });
judge('sorted by another measure, ms', await bestMs(4, sort), MOST_MS);
