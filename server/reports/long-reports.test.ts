/*
 * Checks what keeps long reports quick without making them wrong: lists that are cut but count
 * everything, lookups made ready while rows still change, and readings shared by those who ask
 * together. The tests use small made-up rows and a pause that really lets other work run, so
 * changes can land in the middle of a reading.
 */
import { expect, it } from 'vitest';
import { RowTables } from '../data/row-tables';
import { sharedAnswers } from '../data/turns';
import { listRows } from './row-list';

/**
 * Waits for a turn of the event loop. An already resolved promise would go on before timers and
 * input got their turn.
 */
const pause = () => new Promise<void>((resolve) => setImmediate(resolve));
const largest = (a: object, b: object) =>
  Number(Reflect.get(b, 'amount_cents')) - Number(Reflect.get(a, 'amount_cents'));

it('cuts a long report to its first rows, and keeps its totals whole', async () => {
  // 7919 shares no factor with 1000, so this gives each number from 0 to 999 once, out of order:
  // 0, 919, 838 and so on. Their sum is 499,500.
  const amounts = Array.from({ length: 1000 }, (_, at) => (at * 7919) % 1000);
  // The second round has no limit, so the same checks cover a list that is cut and one that is
  // whole.
  for (const mostRows of [10, Number.POSITIVE_INFINITY]) {
    const list = listRows({ mostRows, pause }, largest);
    for (const amount_cents of amounts) list.add({ amount_cents });
    const { rows, row_count, totals } = await list.answer();
    const inOrder = amounts.toSorted((a, b) => b - a).slice(0, mostRows);
    expect(rows.map((row) => row.amount_cents)).toEqual(inOrder);
    expect({ row_count, totals }).toEqual({ row_count: 1000, totals: { amount_cents: 499_500 } });
  }
});

it('finds what a long report has no room for, under totals of everything', async () => {
  const isFound = ({ name }: { name?: unknown }) => name === 'Soap';
  // Soap has the smallest amount and room is left for two rows, so without the search it would be
  // cut.
  const list = listRows({ mostRows: 2, pause, isFound }, largest);
  for (const [name, amount_cents] of [
    ['Rice', 9],
    ['Oil', 8],
    ['Milk', 7],
    ['Soap', 1],
  ] as const)
    list.add({ name, amount_cents });
  expect(await list.answer()).toMatchObject({
    rows: [{ name: 'Soap' }],
    ...{ row_count: 4, found_count: 1, totals: { amount_cents: 25 } },
  });
});

it('finds rows that moved while it made ready to look for them', async () => {
  const tables = new RowTables();
  const put = (id: string, shop: string) => tables.set('sales', id, { id, shop });
  for (let id = 0; id < 5000; id++) put(String(id), 'old');
  // Not awaited yet: the changes below have to arrive while the preparation is still under way.
  const ready = tables.prepare('sales', 'shop', pause);
  put('1', 'new');
  put('4999', 'new');
  put('later', 'new');
  tables.set('sales', '2', undefined);
  await ready;
  expect(tables.having('sales', 'shop', 'new').map(({ id }) => id)).toEqual(
    expect.arrayContaining(['1', '4999', 'later']),
  );
  // Of 5000 old rows two moved to the new shop and one was removed, which leaves 4997. The row put
  // in later never was an old one.
  expect(tables.having('sales', 'shop', 'old')).toHaveLength(4997);
});

it('answers all who ask during a reading with one that knows what happened since', async () => {
  const share = sharedAnswers<string>();
  const read: string[] = [];
  let sold = 'one sale';
  const ask = () =>
    share('the checks', async () => {
      // Taken before the pause, so a reading keeps what was true when it began.
      const answer = sold;
      read.push(answer);
      await pause();
      return answer;
    });
  const first = ask();
  sold = 'two sales';
  // The first asker began before the second sale and gets the old answer. The two who come later
  // mustn't get that one, and share a second reading: three askers, two readings.
  expect(await Promise.all([first, ask(), ask()])).toEqual(['one sale', 'two sales', 'two sales']);
  expect(read).toEqual(['one sale', 'two sales']);
});
