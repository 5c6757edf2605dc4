import { beforeAll, expect, it } from 'vitest';
import { buildPivotCubeView, type PivotRowView } from '../../src/lib/reports/merchant/pivot/cube';
import { formatP1CellValue } from '../../src/lib/reports/merchant/table/cells';
import { specFor } from '../../src/lib/reports/merchant/table/columns';
import { OWNER } from '../demo/people';
import { type Answer, signIn } from '../test-client';
import { startTestServer } from '../testing';
import { REPORTS } from '.';

let ask: (id: string, more?: string) => Promise<Answer>;

beforeAll(async () => {
  const server = await startTestServer({ merchant: 'demo' });
  const [outlet] = server.store.all('stores');
  const client = await signIn(server, OWNER, { storeId: outlet?.id });
  const [from, to] = [60, 0].map((days) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10));
  ask = (id, more = '') =>
    client.get(`/merchants/${outlet?.merchant_id}/reports/${id}/data?from=${from}&to=${to}&${more}`);
  return () => server.stop();
}, 60_000);

/** These have a screen of their own, or need a shop that sells badly. */
const OTHERS = [
  'pivot_builder',
  'command_dashboard',
  'channel_mix',
  'product_sales',
  'payment_mix',
  'stock_movements',
  'dead_stock',
];
const PEOPLE = ['team_activity', 'field_agent_run'];

it.each(Object.keys(REPORTS).filter((id) => ![...OTHERS, ...PEOPLE].includes(id)))(
  '%s says something in every column of its table',
  async (id) => {
    const { rows, currency } = await ask(id);
    expect(rows.length).toBeGreaterThan(0);
    const columns = specFor(id).map(({ key }) => key);
    // Money that nobody holds back has no reason.
    const said = (key: string) =>
      key === 'board_reason' ||
      rows.some((row: Answer) => !['', '—', 'n/a', 'Missing'].includes(formatP1CellValue(row, key, currency)));
    expect(columns.filter((key) => !said(key))).toEqual([]);
  },
);

it('splits the organisation’s figures, each sale once, and the stock where it can be split', async () => {
  const pivot = async (query: string): Promise<PivotRowView[]> => {
    const answer = await ask('pivot_builder', query);
    const { row_dims: rowDims, col_dims: colDims, measures, columns, rows } = answer;
    return buildPivotCubeView({ rowDims, colDims, measures, columns, rows, formatMoney: String }).rows;
  };
  const { rows: outlets } = await ask('outlet_compare');
  const sold = outlets.reduce((sum: number, row: Answer) => sum + row.net_merchandise_cents, 0);
  const lastOf = (rows: PivotRowView[]) => rows.at(-1)?.cells.map(({ numeric }) => numeric) ?? [];

  const scorecard = await pivot('');
  expect(scorecard.map(({ kind }) => kind)).toEqual(['leaf', 'leaf', 'total']);
  expect(lastOf(scorecard)[0]).toBe(sold);
  expect(lastOf(scorecard).every(Boolean)).toBe(true);
  const crosstab = lastOf(await pivot('row_dims=store&col_dims=channel&measures=net_merchandise'));
  expect(crosstab.at(-1)).toBe(sold);
  expect(crosstab.slice(0, -1).reduce<number>((sum, cents) => sum + (cents ?? 0), 0)).toBe(sold);
  const grouped = await pivot('row_dims=store,category&measures=basket,tx_count,stock_value');
  expect(
    grouped.filter(({ kind }) => kind === 'group').flatMap(({ cells }) => cells.filter(({ empty }) => empty)),
  ).toEqual([]);
});
