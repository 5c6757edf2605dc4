import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { filledText, numberOr, type ServerRow } from '@/lib/server-row';
import type { OutboxOperation } from '@/lib/sync/outbox-row';
import { nowIso } from '@/lib/time';
import { triggerForegroundSync } from '@/services/background-sync';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { forgetPaidMark, refreshSalePaidStateForAllocations } from './sale-paid-state';

// The server has the last word on how a payment is split. Nothing here queues a change or moves a balance: the payment's
// ledger row holds the money on the account, whatever becomes of its shares. Each operation may be asked for twice, when
// the application ended before the outbox row was marked; the second time it changes nothing.

type ShareTable = 'payment_allocations' | 'payment_balance_allocations';

interface Share {
  id: string;
  store_id: string | null;
  /** A share on the earlier balance has none. */
  sale_id?: string | null;
  status: string | null;
  amount_cents: number | null;
  server_note: string | null;
}

export interface RefusedAllocation {
  /** Of the outbox row that was refused. */
  operation?: OutboxOperation;
  serverRow?: ServerRow;
}

const SALE_TABLES = ['payment_allocations', 'sales'];

/** Settles a refused share on a sale: the server's copy where it sent one, else a new share is taken back. */
export async function reconcilePaymentAllocationAfterPushReject(
  id: string,
  { operation, serverRow }: RefusedAllocation = {},
): Promise<void> {
  if (serverRow?.id) {
    await adoptServerPaymentAllocationRow(serverRow);
  } else {
    if (operation !== 'update') await reverseSaleShare(id, `reconcileAllocationReject:${id}`);
    announce('background-sync', 'allocation_push_rejected', [...SALE_TABLES, 'customers']);
  }
  askForServersState();
}

/** The same for a share on the customer's earlier balance. */
export async function reconcilePaymentBalanceAllocationAfterPushReject(
  id: string,
  { operation, serverRow }: RefusedAllocation = {},
): Promise<void> {
  if (serverRow?.id) return adoptServerPaymentBalanceAllocationRow(serverRow);
  if (operation === 'update' || operation === 'delete') return askForServersState();
  await withDbTransaction((db) => reverse(db, 'payment_balance_allocations', id), `reconcileAllocationReject:${id}`);
  announce('background-sync', 'balance_allocation_push_rejected', ['payment_balance_allocations', 'customers']);
}

/** The share no longer pays its sale; the money stays on the customer's account. */
export async function keepLocalAllocationAsCustomerCredit(id: string): Promise<void> {
  await reverseSaleShare(id, `keepAllocationAsCredit:${id}`);
  announce('local-write', 'allocation-kept-as-credit', SALE_TABLES);
}

/** Makes way for the server's version of the share, if it has one. */
export async function discardLocalPaymentAllocationForServerWins(id: string): Promise<void> {
  await withDbTransaction(async (db, tx) => {
    const share = await readShare(db, 'payment_allocations', id);
    await db.runAsync('DELETE FROM payment_allocations WHERE id = ?', [id]);
    await refreshSaleOf(share, tx);
  }, `discardAllocation:${id}`);
  announce('local-write', 'allocation-server-wins', SALE_TABLES);
}

export async function adoptServerPaymentAllocationRow(serverRow: ServerRow): Promise<void> {
  const isHere = await withDbTransaction(async (db, tx) => {
    const adopted = await adoptShare(db, 'payment_allocations', serverRow);
    if (!adopted) return false;
    await refreshSaleOf(adopted.share, tx);
    // The server counts the share too: the sale is no longer paid on this device's word alone.
    if (adopted.share.status === 'applied') await forgetPaidMark(db, adopted.share.sale_id ?? null);
    return true;
  }, `adoptServerAllocation:${serverRow.id}`);
  if (isHere) announce('background-sync', 'allocation-server-row', SALE_TABLES);
}

export async function adoptServerPaymentBalanceAllocationRow(serverRow: ServerRow): Promise<void> {
  const version = serverRow.version == null ? null : Math.round(numberOr(serverRow.version, 1));
  const adopted = await withDbTransaction(
    (db) => adoptShare(db, 'payment_balance_allocations', serverRow, version),
    `adoptServerBalanceAllocation:${serverRow.id}`,
  );
  if (adopted?.isChanged) announce('background-sync', 'balance-allocation-server-row', ['payment_balance_allocations']);
}

/** Gives the share as it is now; null for one that isn't on this device, or is another outlet's. */
async function adoptShare(
  db: LocalDb,
  table: ShareTable,
  server: ServerRow,
  version: number | null = null,
): Promise<{ share: Share; isChanged: boolean } | null> {
  const stored = await readShare(db, table, filledText(server.id));
  const outlet = server.tenant_id ?? server.store_id;
  if (!stored || (outlet && String(outlet) !== stored.store_id)) return null;

  const share = withServersWord(stored, server);
  const before = withServersWord(stored, {});
  const isChanged = DECIDED_COLUMNS.some((column) => share[column] !== before[column]);
  if (isChanged) {
    await db.runAsync(
      `UPDATE ${table} SET status = ?, amount_cents = ?, server_note = ?, updated_at = ?, version = COALESCE(?, version)
       WHERE id = ?`,
      [
        share.status,
        share.amount_cents,
        share.server_note,
        filledText(server.updated_at) ?? nowIso(),
        version,
        share.id,
      ],
    );
  }
  return { share, isChanged };
}

const DECIDED_COLUMNS = ['status', 'amount_cents', 'server_note'] as const;

function withServersWord(share: Share, { status, amount_cents, server_note }: ServerRow): Share {
  return {
    ...share,
    status: (filledText(status) ?? share.status ?? '').toLowerCase(),
    amount_cents: Math.round(numberOr(amount_cents, share.amount_cents ?? 0)),
    server_note: typeof server_note === 'string' && server_note.trim() ? server_note : share.server_note,
  };
}

const readShare = (db: LocalDb, table: ShareTable, id: string | null): Promise<Share | null> =>
  db.getFirstAsync<Share>(`SELECT * FROM ${table} WHERE id = ?`, [id]);

const reverse = (db: LocalDb, table: ShareTable, id: string) =>
  db.runAsync(
    `UPDATE ${table} SET status = 'reversed', updated_at = ?
     WHERE id = ? AND deleted_at IS NULL AND LOWER(COALESCE(status, '')) <> 'reversed'`,
    [nowIso(), id],
  );

const reverseSaleShare = (id: string, label: string): Promise<void> =>
  withDbTransaction(async (db, tx) => {
    await reverse(db, 'payment_allocations', id);
    await refreshSaleOf(await readShare(db, 'payment_allocations', id), tx);
  }, label);

/** In the transaction that changed the share: nothing would come back to a sale that was left looking paid. */
async function refreshSaleOf(share: Share | null, tx: QueueToken): Promise<void> {
  if (share?.store_id && share.sale_id)
    await refreshSalePaidStateForAllocations(share.store_id, [share.sale_id], { tx });
}

function announce(source: LocalDataEvent['source'], reason: string, tables: string[]): void {
  localDataEvents.emit({ source, reason, tables });
}

/** Not waited for: the caller may be the very cycle that answers it. */
function askForServersState(): void {
  triggerForegroundSync().catch((error) => {
    console.warn('[payment-allocation] foreground sync after allocation reject failed', error);
  });
}
