import { chequeClearedInstant, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { CHANGE_TO_CREDIT_NOTE_PREFIX, DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';
import { ledgerMethod } from './methods';
import type { MoneyInAllocation, MoneyInBooks, MoneyInCalendar, MoneyInEvent, MoneyInLedgerRow } from './types';

type Part = Pick<MoneyInEvent, 'amountCents' | 'saleId' | 'source'>;
type Line = Omit<MoneyInEvent, 'id'>;

interface Shares {
  onSales: readonly MoneyInAllocation[];
  onBalance: readonly MoneyInAllocation[];
}

export const isVisitStampedCollection = (row: Pick<MoneyInLedgerRow, 'visitId' | 'type'>): boolean =>
  wordOf(row.visitId) !== '' && ['payment', 'cheque', 'mobile_money'].includes(wordOf(row.type));

const ROWS_A_STEP = 500;

interface LedgerMoney {
  payments: MoneyInEvent[];
  /** By the voided sale with which it was handed back. */
  handedBack: ReadonlyMap<string | null, MoneyInEvent[]>;
}

/** What customers paid on their accounts, split by what it paid. */
export function* ledgerEvents(books: MoneyInBooks, calendar: MoneyInCalendar): Generator<void, LedgerMoney> {
  const [onSales, onBalance] = [appliedByPayment(books.allocations), appliedByPayment(books.balanceAllocations)];
  const lines: Line[] = [];
  const handedBack = new Map<string | null, MoneyInEvent[]>();
  for (const [at, row] of books.ledger.entries()) {
    if (at % ROWS_A_STEP === 0) yield;
    const shares = { onSales: onSales.get(row.id) ?? [], onBalance: onBalance.get(row.id) ?? [] };
    const own = linesOf(row, shares, calendar);
    if (wasHandedBack(row, calendar)) {
      const ofSale = handedBack.get(row.transactionId) ?? [];
      handedBack.set(row.transactionId, [...ofSale, ...own.map(withId)]);
    } else lines.push(...own);
  }
  yield;
  return { payments: capSaleLinks(lines, calendar).map(withId), handedBack };
}

const withId = (line: Line, at: number): MoneyInEvent => ({ ...line, id: `ledger:${line.ledgerId}:${at}` });

const appliedByPayment = (shares: readonly MoneyInAllocation[]) =>
  groupBy(
    shares.filter((share) => !share.deleted && wordOf(share.status) === 'applied' && wholeCents(share.amountCents) > 0),
    (share) => share.creditTransactionId,
  );

function linesOf(row: MoneyInLedgerRow, shares: Shares, calendar: MoneyInCalendar): Line[] {
  const way = ledgerMethod(row.type);
  if (!way || row.deleted) return [];
  const isCheque = way.method === 'cheque';
  const at = isCheque ? chequeClearedInstant(parseChequeDetails(row.chequeDetails)) : row.createdAt;
  const businessDate = calendar.dateOf(at);
  if (!at || !businessDate) return [];
  const { id: ledgerId, recordedBy: actorId, customerId, customerName, synced, chequeDetails } = row;
  const common = { ...way, at, businessDate, ledgerId, actorId, customerId, customerName, synced };
  return partsOf(row, shares, calendar)
    .filter((part) => part.amountCents !== 0)
    .map((part) => ({
      kind: 'ledger',
      ...common,
      ...part,
      ...(isVisitStampedCollection(row) && { source: 'van_field' }),
      ...(isCheque && { chequeDetails }),
    }));
}

const isKeptChange = (row: MoneyInLedgerRow) => row.notes?.startsWith(CHANGE_TO_CREDIT_NOTE_PREFIX) ?? false;

/** Cash over the price at a checkout. Its row names the sale that it came with, which it doesn't pay. */
const cameBesideSale = (row: MoneyInLedgerRow) =>
  isKeptChange(row) || (row.notes?.startsWith(DEBT_CLEARED_NOTE_PREFIX) ?? false);

/** A void gives back all that was handed over, at the checkout and at the door. */
const wasHandedBack = (row: MoneyInLedgerRow, calendar: MoneyInCalendar) =>
  (row.isReversed && wordOf(row.type) !== 'cheque') ||
  (cameBesideSale(row) && calendar.saleOf(row.transactionId)?.lifecycleStatus === 'voided');

function partsOf(row: MoneyInLedgerRow, { onSales, onBalance }: Shares, calendar: MoneyInCalendar): Part[] {
  const paying = (saleId: string | null, amountCents: number): Part => ({
    saleId,
    amountCents,
    source: calendar.isPlacedInPeriod(saleId) ? 'todays_sales' : 'old_debts',
  });
  const kept = (amountCents: number): Part => ({ saleId: null, amountCents, source: 'credit_topup' });

  let left = signedCents(-row.amountCents);
  if (left < 0 || onSales.length + onBalance.length === 0) {
    const saleId = onSales[0]?.saleId ?? (cameBesideSale(row) ? null : row.transactionId);
    const isCredit = isKeptChange(row) || wordOf(row.notes).startsWith('added_to_credit');
    return [!saleId && isCredit ? kept(left) : paying(saleId, left)];
  }
  const parts = [...onSales, ...onBalance].map((share) => {
    const cents = Math.min(left, wholeCents(share.amountCents));
    left -= cents;
    return paying(share.saleId ?? null, cents);
  });
  return [...parts, kept(left)];
}

/** No sale is paid more than it cost: the rest, taken from its last lines, is the customer's credit. */
function capSaleLinks(lines: Line[], calendar: MoneyInCalendar): Line[] {
  const linked = lines.filter((line) => line.saleId !== null && line.amountCents > 0);
  const excesses: Line[] = [];
  for (const [saleId, own] of groupBy(linked, (line) => line.saleId)) {
    const sale = calendar.saleOf(saleId);
    let excess = sale ? sumCents(own, (line) => line.amountCents) - wholeCents(sale.totalCents) : 0;
    for (const line of own.reverse()) {
      const amountCents = Math.min(excess, line.amountCents);
      if (amountCents <= 0) break;
      const source = line.source === 'van_field' ? 'van_field' : 'credit_topup';
      // It came the way that it came: a wallet's money isn't in the drawer.
      excesses.push({ ...line, amountCents, saleId: null, source });
      line.amountCents -= amountCents;
      excess -= amountCents;
    }
  }
  return [...lines.filter((line) => line.amountCents !== 0), ...excesses];
}
