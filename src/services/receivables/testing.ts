import { beforeEach, onTestFinished, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { writeLocally } from '@/services/local-write';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { localDataEvents } from '@/stores/local-data-events';
import { postCredit } from '../../../server/books/money/credit';
import { recordSale } from '../../../server/books/money/sales';
import { type TestServer, TINY } from '../../../server/testing';
import { type LedgerRowType, recordCreditTransaction } from './ledger';

const { storeId, customerId, cashier } = TINY;

/** Two tins of cocoa, which the customer took on account. */
export const OWED_SALE = { id: 'a0000000-0000-4000-8000-000000000001', cents: 9000, product: TINY.products[0] };

/** For each test a server where the customer owes one sale, and the cashier's till with the outlet downloaded. */
export function withOwedSale(): () => TestServer {
  const server = withSignedInCashier();
  beforeEach(async () => {
    vi.spyOn(console, 'log').mockImplementation(() => {});
    const { store } = server();
    const { id, cents, product } = OWED_SALE;
    const of = { store_id: storeId, customer_id: customerId };
    store.change({}, (write) => {
      recordSale(write, store, {
        header: { id, ...of, total_cents: cents, payment_method: 'on_account', payment_status: 'completed' },
        lines: [{ id: newId(), product_id: product.id, quantity: 2 }],
        movements: [],
        idempotencyKey: null,
      });
      postCredit(write, store, { id: newId(), ...of, transaction_id: id, type: 'debit', amount_cents: cents });
    });
    await storeService.downloadAndBootstrapStore(storeId);
  });
  return server;
}

/** Gives the signed-in cashier another job, as the server sees it. */
export function giveJob({ store }: TestServer, role: string): void {
  const member = store.ofOutlet('store_members', storeId).find((row) => row.user_id === cashier.id);
  store.change({}, (write) => write.put('store_members', { id: member?.id, role }));
}

export const sync = () => runSyncCycle('manual');

/** Ends when the customer accounts have been loaded anew, which nobody waits for in the application. */
export const nextReload = () =>
  new Promise<void>((resolve) => {
    onTestFinished(localDataEvents.subscribe(({ reason }) => reason === 'server-refresh' && resolve()));
  });

export const readBalance = async () => (await readRow('customers', `id = '${customerId}'`))?.credit_balance_cents;

export const readOwedSale = () => readRow('sales', `id = '${OWED_SALE.id}'`);

/** Lowers what the customer owes, on this till. Gives the id of the ledger row. */
export async function credit(
  cents: number,
  fields: { id?: string; transaction_id?: string; type?: LedgerRowType } = {},
) {
  const options = {
    id: fields.id,
    transactionId: fields.transaction_id,
    recordedBy: cashier.id,
    skipCustomerSync: true,
  };
  const row = await writeLocally({ reason: 'credit-transaction', tables: [], askForSync: false }, (write) =>
    recordCreditTransaction(write, customerId, storeId, -cents, fields.type ?? 'payment', options),
  );
  return row.id;
}
