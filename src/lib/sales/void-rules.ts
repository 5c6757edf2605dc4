import { creditRowBalanceAmount, type LedgerAmount } from '@/lib/receivables/credit-balance';
import { numberOr } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { signedCents, wholeCents } from './cents';

// The money and stock of undoing a sale, alike on every device.

/** Of a record's own type and total. `isReturnSql` asks the same of a table. */
export const saleRowIsReturn = (type: unknown, totalCents: unknown): boolean =>
  wordOf(type) === 'return' || signedCents(totalCents) < 0;

export const RETURN_DEBT_REDUCTION_NOTE = 'Return: goods taken off amount owed';
/** Begins the note of the row that puts it back, as the server refused the return. */
export const REJECTED_RETURN_NOTE = 'Compensate rejected return';

/** What a return takes off the debt on its sale. `amountPaidCents` leaves out cheques that haven't cleared. */
export function returnDebtReductionCents(sale: {
  quoteOutstandingReductionCents: number;
  totalCents: number;
  amountPaidCents: number;
  priorReductionCents: number;
}): number {
  const owed = wholeCents(signedCents(sale.totalCents) - wholeCents(sale.amountPaidCents));
  const left = wholeCents(owed - wholeCents(sale.priorReductionCents));
  return Math.min(wholeCents(sale.quoteOutstandingReductionCents), left);
}

export const shouldWriteRefundPayment = (amount: unknown): boolean => numberOr(amount, 0) > 0;

const VOID_STATUSES = ['cancelled', 'canceled', 'void', 'voided'];
const RETURNED_STATUSES = ['refunded', 'partially_refunded', 'returned'];

export const isVoidStatus = (status: unknown): boolean => VOID_STATUSES.includes(wordOf(status));

export const saleCanBeVoided = (status: unknown): boolean =>
  !isVoidStatus(status) && !RETURNED_STATUSES.includes(wordOf(status));

const voidsInFlight = new Set<string>();

/** False while a void of the sale is under way. Whoever gets true must release it. */
export function claimVoid(saleId: string): boolean {
  if (voidsInFlight.has(saleId)) return false;
  voidsInFlight.add(saleId);
  return true;
}

export function releaseVoid(saleId: string): void {
  voidsInFlight.delete(saleId);
}

const sizeOf = (quantity: unknown) => Math.abs(numberOr(quantity, 0));

/** Goods that came back with a return are not put back a second time. */
export const voidRestockBase = (soldBase: unknown, returnedBase: unknown): number =>
  Math.max(0, sizeOf(soldBase) - sizeOf(returnedBase));

export const returnedBaseFromLine = (line: {
  base_quantity?: unknown;
  baseQuantity?: unknown;
  quantity?: unknown;
}): number => sizeOf(line.base_quantity ?? line.baseQuantity ?? line.quantity);

export const REVERSAL_NOTE_PREFIX = 'Void reversal of ';

export const voidReversalNote = (ledgerRowId: string): string => `${REVERSAL_NOTE_PREFIX}${ledgerRowId}`;

export const isVoidReversalNote = (note: unknown): boolean =>
  typeof note === 'string' && note.startsWith(REVERSAL_NOTE_PREFIX);

/** By which a cheque that was handed back with a void is known. A later void of the sale is another. */
export const voidUndoId = (saleId: string, voidedAt: unknown): string => `void:${saleId}:${voidedAt}`;

export const voidStockIdSeed = (saleId: string, productId: string): string => `vesk:void-stock:${saleId}:${productId}`;

export const cancelStockIdSeed = (saleId: string, lineId: string): string =>
  `vesk:order-cancel:stock:${saleId}:${lineId}`;

export const voidLedgerIdSeed = (id: string): string => `vesk:void-ledger:${id}`;

export interface VoidLedgerReversal {
  originalId: string;
  amountCents: number;
  notes: string;
}

/** The opposite of every row that moved the balance. A reversal is never reversed, and an uncleared cheque moved nothing. */
export function voidLedgerReversals(
  rows: readonly (LedgerAmount & { id?: string | null; notes?: unknown })[],
): VoidLedgerReversal[] {
  return rows.flatMap((row) => {
    const cents = signedCents(creditRowBalanceAmount(row));
    if (!row.id || cents === 0 || isVoidReversalNote(row.notes)) return [];
    return [{ originalId: row.id, amountCents: -cents, notes: voidReversalNote(row.id) }];
  });
}

/** Of the ledger row for money that was handed out when an order was cancelled. */
export const CANCEL_REFUND_NOTE_PREFIX = 'Refund paid on';
