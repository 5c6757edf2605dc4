/**
 * How long a push batch takes to be chosen and marked as the outbox grows, two thirds of it other outlets' changes.
 * Run: npx tsx bench/outbox.ts
 */
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { createMemoryDriver } from '@/db/driver/node';
import { secureStorage } from '@/lib/access/secure-storage';
import { QUEUE_OWNER_STORE_SQL } from '@/lib/sync/outbox/row-owner';
import { syncService } from '@/services/sync/outbox';
import { judge, print } from './report';

const QUEUE_SIZES = [100, 5000, 50_000];
/**
 * Only store-a is measured. Of 100 rows it owns 34, just above the batch size of 30.
 */
const STORES = ['store-a', 'store-b', 'store-c'];
/** The outlet's share of the shortest queue fills it, so that every batch is the same work. */
const BATCH = 30;
const ROUNDS = 25;

/** Deeper indexes cost a little. Going through the queue would cost some twenty times as much, and more. */
const MOST_BATCH_RATIO = 3;
/** Counting has to touch every row, but not its payload. */
const MOST_COUNT_RATIO = 0.5;

/**
 * These names are the keys under which times are stored, printed and compared, so the measuring
 * and the judging have to use the same constants.
 */
const CHOOSE = 'choose a batch';
const MARK = 'mark it as taken';
const COUNT = 'count one outlet';
const READ_PAYLOADS = 'read every outlet id';

type Times = ReadonlyMap<string, number>;

console.log = () => {}; // the service tells what it does
await secureStorage.setCurrentStoreId('store-a');
await measureQueue(100); // the first run would pay for warming up
const results: Times[] = [];
// One after the other, since each size replaces the driver that all database calls go through.
for (const size of QUEUE_SIZES) results.push(await measureQueue(size));

print(`${'ms, best round'.padEnd(22)}${QUEUE_SIZES.map((size) => `${size} rows`.padStart(12)).join('')}`);
const [shortest, longest] = [results.at(0), results.at(-1)];
// A map keeps the order of insertion, so the table lists the steps in the order in which the first
// round ran them.
for (const step of shortest?.keys() ?? []) {
  print(step.padEnd(22) + results.map((times) => timeOf(times, step).toFixed(2).padStart(12)).join(''));
}
/**
 * Choosing and marking are judged as one sum, so a gain in one can offset a loss in the other.
 */
const batchTime = (times?: Times) => timeOf(times, CHOOSE) + timeOf(times, MARK);
judge(
  'a batch from the longest queue against the shortest',
  batchTime(longest) / batchTime(shortest),
  MOST_BATCH_RATIO,
);
judge(
  'counting against reading the payloads',
  timeOf(longest, COUNT) / timeOf(longest, READ_PAYLOADS),
  MOST_COUNT_RATIO,
);

function timeOf(times: Times | undefined, step: string): number {
  // A step that was never timed shows as NaN and not as a very fast 0.
  return times?.get(step) ?? Number.NaN;
}

async function measureQueue(size: number): Promise<Times> {
  // A new memory database for each size, so no rows are left from the size before.
  await setSqliteDriverForTests(createMemoryDriver());
  await fillQueue(size);
  return measure();
}

async function fillQueue(size: number): Promise<void> {
  const db = await getLocalDb();
  // Rows lie one second apart and the last is a second old, so whatever the rounds enqueue later
  // is the newest.
  const start = Date.now() - size * 1000;
  await db.runRowsAsync(
    `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, created_at)
     VALUES (?, ?, ?, 'create', ?, 'pending', ?)`,
    Array.from({ length: size }, (_, index) => {
      const storeId = STORES[index % STORES.length] ?? '';
      // Sales alternate by two and outlets by three, so each outlet gets about as many sales as
      // products. Rows 0, 3 and 6 of store-a are a sale, a product and a sale.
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
  // Five lines of 17,000 give the total of 85,000.
  return { type: 'transaction', transaction: { id: `sale-${index}`, store_id: storeId, total_cents: 85_000 }, items };
}

/** The best round counts: whatever else the machine does only ever adds time. */
async function measure(): Promise<Times> {
  const db = await getLocalDb();
  const times = new Map<string, number>();
  const timed = async <T>(step: string, work: () => Promise<T>): Promise<T> => {
    const start = performance.now();
    const result = await work();
    // Keeps the smallest time per step; a first run compares against infinity and so always
    // counts.
    times.set(step, Math.min(times.get(step) ?? Number.POSITIVE_INFINITY, performance.now() - start));
    return result;
  };
  for (let round = 0; round < ROUNDS; round++) {
    // Leaves out one row, another each round. Row 0 belongs to store-a but row 1 doesn't, so at
    // most one of the outlet's rows is lost to the batch.
    const options = { storeId: 'store-a', moneyFirst: true, excludeIds: new Set([`row-${round}`]) };
    const batch = await timed(CHOOSE, () => syncService.getPending(BATCH, options));
    // A short batch would be less work and make the comparison between sizes worthless.
    if (batch.length < BATCH) throw new Error(`Only ${batch.length} rows were chosen`);
    const ids = batch.map((row) => row.id);
    await timed(MARK, () => syncService.markProcessing(ids));
    // Needed between rounds, not just as a measurement: with 30 of the shortest queue's 34 rows
    // still taken, the next round couldn't fill its batch.
    await timed('give it back', () => syncService.reclaimStuckProcessing('bench', { leaseMs: 0 }));
    await timed('anything to send?', () => syncService.getPending(1));
    // Adds a sale for store-a each round, which makes up for the one marked as saved below. The
    // outlet's supply thus holds out over all 25 rounds.
    await timed('queue a change', () =>
      withDbTransaction((tx) =>
        syncService.enqueue(
          {
            entityType: 'transactions',
            entityId: `new-${round}`,
            operation: 'create',
            payload: sale(round, 'store-a'),
          },
          { db: tx, assertPolicy: false },
        ),
      ),
    );
    await timed('publish the counts', () => syncService.publishQueueSummaryToEvents());
    await timed('mark one as saved', () => syncService.markSynced(ids[0] ?? ''));
    // These steps run in the first three rounds only, so their best time is taken from three tries
    // and not from 25.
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
      await timed(COUNT, () => syncService.getSummaryForStore('store-a'));
      // `COUNT` of an expression has to work it out for every row, which makes this the yardstick
      // for the count above.
      await timed(READ_PAYLOADS, () => db.getFirstAsync(`SELECT COUNT(${QUEUE_OWNER_STORE_SQL}) FROM sync_queue`));
    }
  }
  return times;
}
