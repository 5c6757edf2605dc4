/**
 * What it costs to take days of unsent sales through the loss of a database.
 * Run: npx tsx bench/rescue.ts
 */

import { setApiBaseUrlForTests } from '@/constants/api';
import { clearLocalDatabaseStorage, reinitializeLocalDbAfterWipe } from '@/db';
import { paymentService } from '@/services/sales/tenders';
import {
  backupPendingUploadsBeforeUpdate,
  restorePendingUploadsBackupIfNeeded,
} from '@/services/sync/emergency-rescue-service';
import { startTestServer } from '../server/testing';
import { LARGE_OUTLET, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID, snapshotId } from './snapshot-data';

/**
 * The number of sales rung up before the backup, and the number the restore has to bring back.
 */
const UNSENT_SALES = 5000;
const LINES = 3;
const MOST_MS = 10_000;

// Replaced before the outlet opens, so that nothing the services log is written out during the
// timed work.
console.log = console.info = console.warn = console.error = () => {};
// It doesn't know this outlet and refuses at once: the copies on the device are what is measured.
const server = await startTestServer();
setApiBaseUrlForTests(server.url);
await openLargeOutlet();
for (let number = 0; number < UNSENT_SALES; number++) await sell(number);

/**
 * One round, as the wipe follows directly. A failed backup throws, so that it can't pass for a
 * quick one.
 */
const backupMs = await bestMs(1, async () => {
  const { ok, error } = await backupPendingUploadsBeforeUpdate();
  if (!ok) throw new Error(error);
});
// The order matters: the backup is taken while the sales are still in the database, the wipe
// removes them, and the restore needs a database opened anew to put them into.
await clearLocalDatabaseStorage();
await reinitializeLocalDbAfterWipe();
/**
 * The count must match exactly: a restore that brings back 4999 of 5000 ends the run instead of
 * giving a time.
 */
const restoreMs = await bestMs(1, async () => {
  const { queueInserted, error } = await restorePendingUploadsBackupIfNeeded(OUTLET_ID, { askServer: false });
  if (queueInserted !== UNSENT_SALES) throw new Error(error ?? `Only ${queueInserted} came back.`);
});
print(`${UNSENT_SALES} unsent sales backed up: ${backupMs.toFixed(0)} ms, restored: ${restoreMs.toFixed(0)} ms`);
// One limit for both: a backup of 4000 ms and a restore of 7000 ms come to 11,000, above the
// limit, though each alone is below it.
judge('  together, ms', backupMs + restoreMs, MOST_MS);
await server.stop();

async function sell(number: number): Promise<void> {
  // The factors spread the lines over the catalogue. Sale 2 asks for the indexes 62, 1059 and
  // 2056, each taken modulo the number of products.
  const cartItems = Array.from({ length: LINES }, (_, line) => ({
    product_id: snapshotId('00000001', (number * 31 + line * 997) % LARGE_OUTLET.products),
    product_name: 'Rice',
    quantity: 2,
    unit_price_cents: 1250,
  }));
  // Each line is 2 × 1250 = 2500, so three come to 7500, the same sum that is paid below.
  const total = { subtotal_cents: LINES * 2500, tax_cents: 0, total_cents: LINES * 2500 };
  const metadata = { store_id: OUTLET_ID, ...total, cartItems };
  const result = await paymentService.processPayment({
    method: 'cash',
    amount: LINES * 2500,
    currency: 'GHS',
    metadata,
  });
  if (!result.success) throw new Error(result.message);
}
