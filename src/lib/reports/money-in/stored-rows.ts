/*
 * Turns stored rows into the sales, ledger rows and allocations that the money-in model takes.
 * Sales come in two ways: `mapSale` reads a row as it stands, while `mapLegacy` first gives an
 * older row the column names that `mapSale` expects and passes its metadata along as the source,
 * so both end in the same code. The set of pending keys decides whether a sale or ledger row
 * counts as synced. Nothing is kept between calls, and each row is mapped by itself.
 */
import { codCollectedTenderFromSource } from '@/lib/orders/cod-tender';
import { signedCents } from '@/lib/sales/cents';
import { escrowHeldCentsOf } from '@/lib/sales/held-funds';
import { resolveStoreFundsState, type StoreFundsState } from '@/lib/sales/sale-money';
import { creditWithSettled } from '@/lib/sales/sale-paid-state';
import { cancellationLegs } from '@/lib/sales/undo/legs';
import { unpaidShortSupplyCents } from '@/lib/sales/unpaid-goods';
import { saleRowIsReturn } from '@/lib/sales/void-rules';
import { kindsThat } from '@/lib/sync/outbox/kinds';
import { filledText, readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { saleSourceTenderCents } from '../sale-rules';
import type { MoneyInAllocation, MoneyInLedgerRow, MoneyInSale, SaleKind } from './types';

// The rows of the books as the model takes them.

type Row = Readonly<Record<string, unknown>>;

/** The entity type, a colon and the id, of what is still in the outbox. */
export type PendingKeys = ReadonlySet<string>;

/**
 * A sale can wait in the outbox under more than one type, so `mapSale` tries each of these with
 * the sale's id. A type that isn't among them leaves the sale marked as synced while it waits.
 */
const SALE_ENTITY_TYPES = kindsThat(({ about, pays }) => pays && about !== 'account');

/** The till queues a sale under its outlet's id and its own; the keys have the sale's alone. */
export const pendingKeyOf = (entityType: string, entityId: string): string =>
  `${entityType}:${entityType === 'credit_transactions' ? entityId : entityId.slice(entityId.indexOf(':') + 1)}`;

/**
 * The payment-only flags are asked first and win over the type: `{ payment_only: '1', type:
 * 'account_collect' }` gives "payment_only". A type that isn't known counts as goods.
 */
export function saleKindFromSource(metadata: Row): SaleKind {
  const isYes = (flag: unknown) => flag === true || flag === 1 || flag === 'true' || flag === '1';
  if (isYes(metadata.payment_only) || isYes(metadata.paymentOnly)) return 'payment_only';
  // The type inside the nested source is read only where the metadata has none of its own.
  return wordOf(metadata.type || readRecord(metadata.source)?.type) === 'account_collect' ? 'account_collect' : 'goods';
}

/**
 * Needs both a time and the legs of the undo. Without either there is no cancellation, and
 * `takesMoney` then counts a voided order as having taken nothing.
 */
function cancellationOf(row: Row, source: Row): MoneyInSale['cancellation'] {
  const at = filledText(row.cancelled_at);
  const legs = cancellationLegs(row.lifecycle_status, source);
  if (!at || !legs) return undefined;
  const undo = readRecord(source.undo);
  return {
    at,
    byUserId: filledText(undo?.operatorUserId),
    drawerUserId: filledText(undo?.drawerUserId),
    legs,
  };
}

/**
 * A version above 0 stands for a sale that was sent. A missing one becomes NaN or 0 and so gives
 * false, which `voidedMoney` passes on as the `synced` of the money taken.
 */
function voidOf(row: Row): MoneyInSale['voided'] {
  const at = filledText(row.cancelled_at);
  if (!at || wordOf(row.lifecycle_status) !== 'voided') return undefined;
  return { at, byUserId: filledText(row.voided_by), wasSaleSent: Number(row.version) > 0 };
}

/**
 * Undefined, not zeros, for an order without such a record: `tenderCents` has its own zeros for
 * that case.
 */
function beforeEditOf(source: Row): MoneyInSale['beforeEdit'] {
  const before = readRecord(source.before_edit);
  return before
    ? { totalCents: signedCents(before.total_cents), paidCents: signedCents(before.paid_cents) }
    : undefined;
}

/** `checkout_paid_cents` and `voided_by` are what the till's own record says. */
export function mapSale(row: Row, pending: PendingKeys, source = readRecord(row.source) ?? {}): MoneyInSale {
  const id = String(row.id);
  // Has to see the total with its sign, which the next step drops. A return of -2500 ends with
  // both `totalCents` and `returnCents` at 2500.
  const isReturn = saleRowIsReturn(source.type, row.total_cents);
  const totalCents = Math.abs(signedCents(row.total_cents));
  const paymentMethod = filledText(row.payment_method) ?? 'unknown';
  // 0 and undefined differ here: 0 says that the checkout took nothing, undefined that nobody
  // noted it. `tenderCents` sets the ledger's payments against the tender only in the second case.
  const atCheckout = row.checkout_paid_cents == null ? undefined : signedCents(row.checkout_paid_cents);
  // A return gets neither a cancellation nor a void. What the source says of the checkout's tender
  // goes before the row's own column.
  return {
    id,
    placedAt: filledText(row.placed_at) ?? '',
    storeFundsReceivedAt: filledText(row.store_funds_received_at),
    cancellation: isReturn ? undefined : cancellationOf(row, source),
    voided: isReturn ? undefined : voidOf(row),
    cashierId: filledText(row.cashier_id),
    collectedById: filledText(source.cod_collected_by),
    customerId: filledText(row.customer_id),
    customerName: filledText(row.customer_name),
    paymentMethod,
    codCollectedTender: codCollectedTenderFromSource(source),
    storeFundsStatus: wordOf(row.store_funds_status) || 'not_received',
    escrowHeldCents: escrowHeldCentsOf(row),
    lifecycleStatus: wordOf(row.lifecycle_status),
    amountPaidCents: signedCents(row.amount_paid_cents),
    checkoutPaidCents: saleSourceTenderCents(source, paymentMethod) ?? atCheckout,
    beforeEdit: beforeEditOf(source),
    creditAppliedCents: creditWithSettled(source, row.settled_credit_cents),
    shortSupplyCents: unpaidShortSupplyCents(row, source),
    totalCents,
    returnCents: isReturn ? totalCents : 0,
    isReturn,
    deleted: Boolean(row.deleted_at),
    synced: pending.size === 0 || !SALE_ENTITY_TYPES.some((type) => pending.has(`${type}:${id}`)),
    saleKind: saleKindFromSource(source),
    source,
  };
}

/**
 * A state without an entry gives undefined, for which `mapSale` falls back to "not_received".
 */
const FUNDS_STATUS_OF_STATE: Partial<Record<StoreFundsState, string>> = {
  paid_out: 'received',
  disputed: 'held',
  failed: 'failed_payout',
  queued: 'payout_queued',
  awaiting_buyer_confirmation: 'awaiting_buyer_confirmation',
  held_in_escrow: 'in_escrow',
};

/** A sale from before there were commerce records. */
export function mapLegacy(row: Row, pending: PendingKeys): MoneyInSale {
  const said = readRecord(row.metadata) ?? {};
  // The flag counts only as a real `true`, unlike the looser flags of `saleKindFromSource`.
  const isPaid = ['completed', 'paid'].includes(wordOf(row.payment_status)) || said.buyer_paid === true;
  const funds = resolveStoreFundsState({
    escrowStatus: filledText(said.escrow_status ?? said.escrowStatus),
    payoutStatus: filledText(said.payout_status ?? said.payoutStatus),
    hasOrder: Boolean(said.order_id || said.orderId),
    buyerPaid: isPaid,
    revenueRecognized: said.revenue_recognized === true,
  });
  // The first of the three that isn't null is taken, even if it is 0. A paid sale with 0 here is
  // then given its whole total as paid: a total of 5000 gives 5000.
  const paidCents = signedCents(said.amountReceivedCents ?? said.amount_received_cents ?? said.amount_paid_cents);
  // The row is spread first so that the names below replace columns of the same name.
  const asSale = {
    ...row,
    placed_at: row.created_at,
    lifecycle_status: row.payment_status,
    store_funds_status: FUNDS_STATUS_OF_STATE[funds],
    store_funds_received_at: said.store_funds_received_at,
    amount_paid_cents: paidCents || (isPaid ? Math.abs(signedCents(row.total_cents)) : 0),
  };
  // The metadata has to be handed over, since `mapSale` would otherwise look for a `source`
  // column.
  return mapSale(asSale, pending, said);
}

/**
 * The amount keeps its sign, so a payment stays below 0. The pending key is made of the whole id,
 * just as `pendingKeyOf` leaves it for this type, while a sale's key loses the outlet.
 */
export const mapLedgerRow = (row: Row, pending: PendingKeys): MoneyInLedgerRow => ({
  id: String(row.id),
  type: wordOf(row.type),
  amountCents: signedCents(row.amount_cents),
  createdAt: filledText(row.created_at) ?? '',
  chequeDetails: row.cheque_details,
  visitId: filledText(row.visit_id),
  recordedBy: filledText(row.recorded_by),
  customerId: filledText(row.customer_id),
  customerName: filledText(row.customer_name),
  transactionId: filledText(row.transaction_id),
  notes: filledText(row.notes),
  isReversed: Boolean(row.is_reversed),
  deleted: Boolean(row.deleted_at),
  synced: !pending.has(`credit_transactions:${row.id}`),
});

/**
 * `saleId` is null where the row names no sale.
 */
export const mapAllocation = (row: Row): MoneyInAllocation => ({
  creditTransactionId: String(row.credit_transaction_id),
  saleId: filledText(row.sale_id),
  amountCents: signedCents(row.amount_cents),
  status: wordOf(row.status),
  deleted: Boolean(row.deleted_at),
});
