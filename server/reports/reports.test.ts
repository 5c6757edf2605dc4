import { beforeAll, expect, it } from 'vitest';
import { formatP1CellValue } from '../../src/lib/reports/merchant/table/cells';
import { specFor } from '../../src/lib/reports/merchant/table/columns';
import { OWNER } from '../demo/people';
import { type Answer, signIn } from '../test-client';
import { startTestServer } from '../testing';
import { REPORTS } from '.';

let ask: (id: string) => Promise<Answer>;

beforeAll(async () => {
  const server = await startTestServer({ merchant: 'demo' });
  const [outlet] = server.store.all('stores');
  const client = await signIn(server, OWNER, { storeId: outlet?.id });
  const [from, to] = [60, 0].map((days) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10));
  ask = (id) => client.get(`/merchants/${outlet?.merchant_id}/reports/${id}/data?from=${from}&to=${to}`);
  return () => server.stop();
}, 60_000);

/** These have a screen of their own, or need a shop that sells badly. */
const OTHERS = ['command_dashboard', 'channel_mix', 'product_sales', 'payment_mix', 'stock_movements', 'dead_stock'];
const PEOPLE = ['team_activity', 'field_agent_run'];

it.each(Object.keys(REPORTS).filter((id) => ![...OTHERS, ...PEOPLE].includes(id)))(
  '%s says something in every column of its table',
  async (id) => {
    const { rows, currency } = await ask(id);
    expect(rows.length).toBeGreaterThan(0);
    const columns = specFor(id).map(({ key }) => key);
    const said = (key: string) =>
      rows.some((row: Answer) => !['', '—', 'n/a', 'Missing'].includes(formatP1CellValue(row, key, currency)));
    expect(columns.filter((key) => !said(key))).toEqual([]);
  },
);
