import { expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { clearRetried } from '@/lib/intake/buckets';
import { applyPublishOutcome, markPublishAttempt } from '@/lib/intake/import-results';
import { mergeIntoDraft, parseIntakeUpload } from '@/lib/intake/landing';
import { getBulkImportTemplate, sniffBulkProductsCsv } from '@/lib/intake/product-list';
import { reviewIntakeDraft } from '@/lib/intake/review';
import { applyRowUnits } from '@/lib/intake/unit-fixes';
import { type IntakeDraft, openIntakeDraft } from '@/services/catalog/intake/draft';
import { runIntakePublish } from '@/services/catalog/intake/import-run';
import { publishIntakeRow } from '@/services/catalog/intake/publish';
import { withOpenTill } from '@/services/sales/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { openSecondOutlet, TINY } from '../server/testing';
import { expectNoDrift } from './drift';

const server = withOpenTill();
const { merchantId, storeId, catalogId } = TINY;
const PUBLISH = `/merchants/${merchantId}/product-intake/publish`;

const opened = (scope: string) =>
  new Promise<IntakeDraft>((resolve) => {
    const draft = openIntakeDraft(scope);
    const look = () => draft.loaded && resolve(draft);
    draft.subscribe(look);
    look();
  });

function addList(draft: IntakeDraft, text: string): void {
  const fields = sniffBulkProductsCsv(text).columns.map(({ field }) => field);
  const { rows } = parseIntakeUpload({ text, fields, options: {} });
  draft.update((state) => {
    const merged = mergeIntoDraft(state.rows, rows, {
      merge: true,
      dropBlanks: true,
      imported: state.imported,
      newPublicationId: newId,
    });
    return { rows: merged.next };
  });
}

/** Imports what is ready, as the screen does. */
function importReady(draft: IntakeDraft) {
  const change = (ids: ReadonlySet<string>, next: Parameters<typeof mapRow>[1]) =>
    draft.update(({ rows }) => ({ rows: rows.map((row) => (ids.has(row.id) ? mapRow(row, next) : row)) }));
  return runIntakePublish({
    ids: reviewIntakeDraft(draft.state.rows, true).ready.map(({ id }) => id),
    getLatestRow: (id) => draft.state.rows.find((row) => row.id === id),
    publishOne: (row, beforeSend) => publishIntakeRow(row, merchantId, catalogId, storeId, { beforeSend }),
    onAttempt: (ids, at) => change(new Set(ids), (row) => markPublishAttempt(row, at, storeId)),
    onResult(outcomes) {
      const byId = new Map(outcomes.map((outcome) => [outcome.id, outcome]));
      change(new Set(byId.keys()), (row) => {
        const outcome = byId.get(row.id);
        return outcome ? applyPublishOutcome(row, outcome) : row;
      });
    },
    flush: draft.save,
    sleep: async () => {},
  });
}

type Row = IntakeDraft['state']['rows'][number];
const mapRow = (row: Row, next: (row: Row) => Row) => next(row);

const stockOnServer = (productId: unknown) =>
  server()
    .store.having('inventory_balances', 'product_id', String(productId))
    .reduce((sum, { quantity_base }) => sum + Number(quantity_base), 0);

it('lost answers and a killed application cost no product, and none comes twice', async () => {
  const lines = Array.from({ length: 24 }, (_, n) => `Tin ${n},${n + 1}.99,3`);
  const list = ['name,price,quantity', ...lines].join('\n');
  const scope = 'weather';
  const draft = await opened(scope);
  addList(draft, list);
  server().faults.next(PUBLISH, { kind: 'answer-lost' }, 2);
  const first = await importReady(draft);
  expect(first.stopped).toBe('offline');

  // Killed: what it had in memory is gone, and somebody opens the draft anew.
  const again = await opened(scope);
  const failed = reviewIntakeDraft(again.state.rows, true).reasons.map(({ row }) => row.id);
  again.update(({ rows }) => ({ rows: clearRetried(rows, new Set(failed)) }));
  const second = await importReady(again);
  expect(first.imported + second.imported).toBe(24);
  expect(second.adopted).toBeGreaterThan(0);

  const made = server()
    .store.all('products')
    .filter(({ name }) => String(name).startsWith('Tin '));
  expect(made).toHaveLength(24);
  expect(made.map(({ id }) => stockOnServer(id))).toEqual(Array(24).fill(3));
  expect(made.map(({ price_cents }) => Number(price_cents) % 100)).toEqual(Array(24).fill(99));
  addList(again, list);
  expect(reviewIntakeDraft(again.state.rows, true).ready).toEqual([]);
  await expectNoDrift(storeId);
});

it('a row whose answer got lost at one outlet brings its stock there, whichever is open when it goes again', async () => {
  const other = openSecondOutlet(server().store);
  const draft = await opened('two outlets');
  addList(draft, 'name,price,quantity\nSalt,2.00,5');
  const [row] = draft.state.rows;
  if (!row) throw new Error('no row');
  const sent = markPublishAttempt(row, Date.now(), storeId);
  const { productId } = await publishIntakeRow(sent, merchantId, catalogId, other.id);
  const places = server().store.having('inventory_balances', 'product_id', productId);
  expect(places).toMatchObject([{ store_id: storeId, quantity_base: 5 }]);
});

it('the template’s first row sells by the bottle and the carton, with its stock on the floor', async () => {
  const draft = await opened('template');
  addList(draft, getBulkImportTemplate());
  draft.update(({ rows }) => ({ rows: rows.map((row) => applyRowUnits(row)) }));
  expect(await importReady(draft)).toMatchObject({ imported: 2, failed: 0 });
  await expectNoDrift(storeId);
  const [juice] = await readRows("SELECT id, price_cents, cost_cents FROM products WHERE sku = 'EXAMPLE-1'");
  expect(juice).toMatchObject({ price_cents: 2000, cost_cents: 1500 });
  const packs = await readRows(
    `SELECT conversion_factor, sell_price_cents, is_default_buy FROM product_uom_stacks WHERE product_id = '${juice?.id}' ORDER BY 1`,
  );
  expect(packs).toEqual([
    { conversion_factor: 1, sell_price_cents: 2000, is_default_buy: 0 },
    { conversion_factor: 12, sell_price_cents: 24_000, is_default_buy: 1 },
  ]);
  const stock = await readRows(`SELECT quantity_base FROM inventory_balances WHERE product_id = '${juice?.id}'`);
  expect(stock).toEqual([{ quantity_base: 24 }]);
});
