/**
 * What opening the payouts costs as the history grows: a thousand payments are held, every third older sale was paid out.
 * Run: npx tsx bench/payouts.ts
 */
import { buildPayoutLedgerRows, filterLedgerRows } from '@/lib/payouts/ledger';
import { readEscrowSales } from '@/services/payouts/escrow-sales';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

const HELD = 1000;
const MONTH_MS = 30 * 86_400_000;

async function main() {
  const { db } = await openLargeOutlet();
  const range = { start: new Date(Date.now() - MONTH_MS).toISOString(), end: new Date().toISOString() };
  const load = async () => buildPayoutLedgerRows(await readEscrowSales(OUTLET_ID, range), []);

  // The oldest thousand are the held ones: nothing that begins with the newest sales finds them.
  await addPastSales(db, LONG_HISTORY - HELD, LONG_HISTORY);
  await db.execAsync(
    "UPDATE sales SET payment_method = 'mobile_money', escrow_status = 'held_in_escrow', payout_status = 'held', escrow_cents = 2500",
  );
  const short = await bestMs(8, load);
  await addPastSales(db, 0, LONG_HISTORY - HELD);
  await db.execAsync(
    `UPDATE sales SET payment_method = 'mobile_money', escrow_status = 'released', payout_status = 'paid', escrow_cents = 2500
     WHERE escrow_status IS NULL AND rowid % 3 = 0`,
  );
  const long = await bestMs(8, load);
  const rows = await load();
  const paidOut = rows.length - HELD;
  print(
    `${HELD} held payments: ${short.toFixed(0)} ms alone, ${long.toFixed(0)} ms in the long history, with ${paidOut} paid out this month`,
  );
  judge('held payments that are missing', HELD - filterLedgerRows(rows, 'held', range).length, 0);
  judge('ms to open the payouts', long, 100);
  const ever = await bestMs(3, () => readEscrowSales(OUTLET_ID, { start: null, end: null }));
  print(`${ever.toFixed(0)} ms for all that was ever paid out`);
}

await main();
