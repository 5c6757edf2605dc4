/**
 * What the organisation's catalog calls cost the local server on the large outlet. It answers nobody else meanwhile.
 * Run: npx tsx bench/organisation.ts
 */

import { largeProduct } from '../server/fixtures/large';
import { type Answer, signIn } from '../server/test-client';
import { startTestServer, TINY } from '../server/testing';
import { bestMs, judge, print } from './report';

const { merchantId, catalogId, storeId } = TINY;
const at = `/merchants/${merchantId}`;
const FIRST = 5000;

const server = await startTestServer({ merchant: 'large' });
const owner = await signIn(server, TINY.owner, { storeId });
/**
 * Without an argument `join` puts commas between the ids, as the queries expect. A count of 100
 * asks for products 5,000 to 5,099.
 */
const idsOf = (count: number) => Array.from({ length: count }, (_, index) => largeProduct(FIRST + index).id).join();

const rules = `${at}/catalogs/${catalogId}/unit-rules`;
const readRules = async (): Promise<Answer[]> => (await owner.get(`${rules}?product_ids=${idsOf(100)}`)).rows;
judge('units of 100 products, read, ms', await bestMs(5, readRules), 50);
judge(
  '  written, ms',
  await writeMs(readRules, (rows, isOn) =>
    owner.patch(rules, {
      changes: rows.map(({ snapshot_token, ...row }) => ({
        product_id: row.product_id,
        uom_id: row.uom_id,
        expected_token: snapshot_token,
        pos_enabled: isOn,
      })),
    }),
  ),
  50,
);

const prices = `${at}/catalog/price-update`;
const readPrices = async (): Promise<Answer[]> => (await owner.get(`${prices}?product_ids=${idsOf(200)}`)).rows;
judge('prices of 200 products, read, ms', await bestMs(5, readPrices), 300);
judge(
  '  written, ms',
  await writeMs(readPrices, (rows, isOn) =>
    owner.put(prices, {
      rows: rows.map(({ snapshot_token, ...row }) => ({
        product_id: row.product_id,
        uom_id: row.uom_id,
        expected_token: snapshot_token,
        sell_price_cents: isOn ? 900 : 800,
      })),
    }),
  ),
  300,
);

const books = `/stores/${storeId}/price-books`;
/**
 * The book has to be created first, as the address of its grid contains the new id.
 */
const grid = `${books}/${(await owner.post(books, { name: 'Hotels', catalog_id: catalogId })).id}/grid`;
const readBook = async (): Promise<Answer[]> => (await owner.get(`${grid}?product_ids=${idsOf(200)}`)).rows;
judge('a price book’s prices of 200 products, read, ms', await bestMs(5, readBook), 300);
judge(
  '  written, ms',
  await writeMs(readBook, (rows, isOn) =>
    owner.put(grid, {
      changes: rows.map(({ snapshot_token, ...row }) => ({
        product_id: row.product_id,
        uom_id: row.uom_id,
        expected_token: snapshot_token,
        sell_price_cents: isOn ? 900 : 800,
      })),
    }),
  ),
  300,
);

print(
  `a page of 200 products: ${(await bestMs(5, () => owner.get(`${at}/catalog?limit=200&offset=8000`))).toFixed(0)} ms`,
);

const other = await owner.post(`${at}/catalogs`, { name: 'Other' });
const give = (catalog_id: string) => owner.put(`${at}/outlets/${storeId}/assets`, { catalog_id });
/**
 * Each run switches away and back, so it ends with the catalog it began with and the next run
 * starts from the same state.
 */
const switched = await bestMs(3, async () => {
  await give(other.id);
  await give(catalogId);
});
// One run holds two switches, hence the half: 1,600 ms for the pair counts as 800 for one.
judge('another catalog for an outlet with 20,000 products, ms', switched / 2, 1000);
await server.stop();

/** Each write finds the rows as the one before has left them. */
async function writeMs(read: () => Promise<Answer[]>, write: (rows: Answer[], isOn: boolean) => Promise<Answer>) {
  let best = Number.POSITIVE_INFINITY;
  // Six rounds, beginning with `isOn` false and then alternating, so both values are written three
  // times.
  for (let round = 0; round < 6; round++) {
    const rows = await read();
    // The clock starts after the read, so only the write is measured.
    const start = performance.now();
    const { results } = await write(rows, round % 2 === 1);
    best = Math.min(best, performance.now() - start);
    // Rows can fail one by one inside an answer that arrives normally. A write that was turned
    // down would give a meaningless time, so one such row ends the bench.
    if (results.some(({ status }: Answer) => status === 'error' || status === 'conflict'))
      throw new Error('Not written.');
  }
  return best;
}
