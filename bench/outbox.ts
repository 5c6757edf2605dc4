/**
 * How long a push batch takes to be chosen and marked as the outbox grows, two thirds of it other outlets' changes.
 * Run: npx tsx bench/outbox.ts
 */
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { createMemoryDriver } from '@/db/driver/node';
import { secureStorage } from '@/lib/secure-storage';
import { syncService } from '@/services/sync-service';

const QUEUE_SIZES = [100, 5000, 50_000];
const STORES = ['store-a', 'store-b', 'store-c'];
const BATCH = 50;
const ROUNDS = 9;

console.log = () => {}; // the service tells what it does
const print = (line: string) => process.stdout.write(`${line}\n`);

await secureStorage.setCurrentStoreId('store-a');
print(`${'ms, median of 9'.padEnd(22)}${QUEUE_SIZES.map((size) => `${size} rows`.padStart(12)).join('')}`);
const results = new Map<string, number[]>();
for (const size of QUEUE_SIZES) {
  await setSqliteDriverForTests(createMemoryDriver());
  await fillQueue(size);
  for (const [step, times] of await measure()) results.set(step, [...(results.get(step) ?? []), median(times)]);
}
for (const [step, times] of results) {
  print(step.padEnd(22) + times.map((time) => time.toFixed(2).padStart(12)).join(''));
}

async function fillQueue(size: number): Promise<void> {
  const db = await getLocalDb();
  const start = Date.now() - size * 1000;
  await db.runRowsAsync(
    `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, created_at)
     VALUES (?, ?, ?, 'create', ?, 'pending', ?)`,
    Array.from({ length: size }, (_, index) => {
      const storeId = STORES[index % STORES.length] ?? '';
      const isSale = index % 2 === 0;
      return [
        `row-${index}`,
        isSale ? 'transactions' : 'products',
        isSale ? `${storeId}:sale-${index}` : `product-${index}`,
        JSON.stringify(
          isSale ? sale(index, storeId) : { id: `product-${index}`, store_id: storeId, name: 'Rice 5 kg' },
        ),
        new Date(start + index * 1000).toISOString(),
      ];
    }),
  );
}

function sale(index: number, storeId: string): object {
  const items = Array.from({ length: 5 }, (_, line) => ({
    id: `line-${index}-${line}`,
    product_id: `product-${line}`,
    product_name: 'Rice 5 kg',
    quantity: 2,
    unit_price_cents: 8500,
    subtotal_cents: 17_000,
  }));
  return { type: 'transaction', transaction: { id: `sale-${index}`, store_id: storeId, total_cents: 85_000 }, items };
}

async function measure(): Promise<Map<string, number[]>> {
  const times = new Map<string, number[]>();
  const timed = async <T>(step: string, work: () => Promise<T>): Promise<T> => {
    const start = performance.now();
    const result = await work();
    times.set(step, [...(times.get(step) ?? []), performance.now() - start]);
    return result;
  };
  for (let round = 0; round < ROUNDS; round++) {
    const options = { storeId: 'store-a', moneyFirst: true, excludeIds: new Set([`row-${round}`]) };
    const batch = await timed('choose a batch', () => syncService.getPending(BATCH, options));
    const ids = batch.map((row) => row.id);
    await timed('mark it as taken', () => syncService.markProcessing(ids));
    await timed('give it back', () => syncService.reclaimStuckProcessing('bench', { leaseMs: 0 }));
    await timed('anything to send?', () => syncService.getPending(1));
    await timed('queue a change', () =>
      withDbTransaction((db) =>
        syncService.enqueue(
          {
            entityType: 'transactions',
            entityId: `new-${round}`,
            operation: 'create',
            payload: sale(round, 'store-b'),
          },
          { db, assertPolicy: false },
        ),
      ),
    );
    await timed('publish the counts', () => syncService.publishQueueSummaryToEvents());
    await timed('mark one as saved', () => syncService.markSynced(ids[0] ?? ''));
    if (round < 3) {
      await timed('clean-up passes', async () => {
        await syncService.escalateExhaustedPushRows();
        await syncService.promoteBlockedPendingRows();
        await syncService.reclaimServerFaultRows();
        await syncService.reclaimLocalSchemaFaultRows();
      });
      await timed('note owners', () => syncService.stampQueueOwnerStores());
      await timed('compact', async () => {
        await syncService.compactDuplicateCustomerUpdates();
        await syncService.compactDuplicateOrderUpdates();
        await syncService.compactIdenticalUnitUpdates('store-a');
      });
      await timed('count one outlet', () => syncService.getSummaryForStore('store-a'));
    }
  }
  return times;
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
