import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { nowIso } from '@/lib/dates/time';
import type { OutboxOperation } from '@/lib/sync/outbox/outbox-row';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { localDataEvents } from '@/stores/local-data-events';
import { forgetPaidMark, refreshSalePaidStateForAllocations } from './sale-paid-state';

// The server has the last word on how a payment is split. Nothing here queues a change or moves a balance: the payment's
// ledger row holds the money on the account, whatever becomes of its shares. Each operation may be asked for twice, when
// the application ended before the outbox row was marked; the second time it changes nothing.

const SHARE_TABLES = ['payment_allocations', 'payment_balance_allocations', 'use_credit_allocations'] as const;

type ShareTable = (typeof SHARE_TABLES)[number];

export const isShareTable = (name: string): name is ShareTable => SHARE_TABLES.some((table) => table === name);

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
    if (operation === 'update') await oweServersCopy('payment_allocations', id);
    else await reverseSaleShare(id, `reconcileAllocationReject:${id}`);
    announce('allocation_push_rejected', [...SALE_TABLES, 'customers']);
  }
  askForServersState();
}

/** The same for a share on the customer's earlier balance. */
export async function reconcilePaymentBalanceAllocationAfterPushReject(
  id: string,
  { operation, serverRow }: RefusedAllocation = {},
): Promise<void> {
  if (serverRow?.id) return adoptServerPaymentBalanceAllocationRow(serverRow);
  if (operation === 'update' || operation === 'delete') {
    await oweServersCopy('payment_balance_allocations', id);
    return askForServersState();
  }
  await withDbTransaction((db) => reverse(db, 'payment_balance_allocations', id), `reconcileAllocationReject:${id}`);
  announce('balance_allocation_push_rejected', ['payment_balance_allocations', 'customers']);
}

/** Store credit that found no room on its sale goes back to being credit. A refused change of it waits for a person. */
export async function reconcileUseCreditAllocationAfterPushReject(
  id: string,
  { operation }: RefusedAllocation = {},
): Promise<boolean> {
  if (operation !== 'create') return false;
  const label = `reconcileAllocationReject:${id}`;
  await withDbTransaction(
    (_db, tx) => discardLocalPaymentAllocationForServerWins('use_credit_allocations', id, tx),
    label,
  );
  announce('allocation_push_rejected', ['use_credit_allocations', 'sales', 'customers']);
  askForServersState();
  return true;
}

// A person's decision about a share is asked for only once. What follows from it joins the transaction that records the
// decision, and the caller tells the screens.

/** The share no longer pays its sale; the money stays on the customer's account. */
export const keepLocalAllocationAsCustomerCredit = (id: string, tx: QueueToken): Promise<void> =>
  reverseSaleShare(id, `keepAllocationAsCredit:${id}`, tx);

/** Makes way for the server's version of the share, if it has one. */
export function discardLocalPaymentAllocationForServerWins(
  table: ShareTable,
  id: string,
  tx: QueueToken,
): Promise<void> {
  const discard = async (db: LocalDb, turn: QueueToken) => {
    const share = await readShare(db, table, id);
    await db.runAsync(`DELETE FROM ${table} WHERE id = ?`, [id]);
    await refreshSaleOf(share, turn);
  };
  return withDbTransaction(discard, `discardAllocation:${id}`, tx);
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
  if (isHere) announce('allocation-server-row', SALE_TABLES);
}

export async function adoptServerPaymentBalanceAllocationRow(serverRow: ServerRow): Promise<void> {
  const version = serverRow.version == null ? null : Math.round(numberOr(serverRow.version, 1));
  const adopted = await withDbTransaction(
    (db) => adoptShare(db, 'payment_balance_allocations', serverRow, version),
    `adoptServerBalanceAllocation:${serverRow.id}`,
  );
  if (adopted?.isChanged) announce('balance-allocation-server-row', ['payment_balance_allocations']);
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

function reverseSaleShare(id: string, label: string, tx?: QueueToken): Promise<void> {
  const takeBack = async (db: LocalDb, turn: QueueToken) => {
    await reverse(db, 'payment_allocations', id);
    await refreshSaleOf(await readShare(db, 'payment_allocations', id), turn);
  };
  return withDbTransaction(takeBack, label, tx);
}

/** A refused change leaves the server's copy as it was, so no pull brings it. */
const oweServersCopy = (table: ShareTable, id: string): Promise<void> =>
  withDbTransaction(async (db) => {
    const share = await readShare(db, table, id);
    if (share?.store_id) await markCreditReloadOwed(db, share.store_id);
  }, `reconcileAllocationReject:${id}`);

/** In the transaction that changed the share: nothing would come back to a sale that was left looking paid. */
async function refreshSaleOf(share: Share | null, tx: QueueToken): Promise<void> {
  if (share?.store_id && share.sale_id)
    await refreshSalePaidStateForAllocations(share.store_id, [share.sale_id], { tx });
}

function announce(reason: string, tables: string[]): void {
  localDataEvents.emit({ source: 'background-sync', reason, tables });
}

/** Not waited for: the caller may be the very cycle that answers it. */
function askForServersState(): void {
  triggerForegroundSync().catch((error) => {
    console.warn('[payment-allocation] foreground sync after allocation reject failed', error);
  });
}
