import { resolveStoreTimezone } from '@/lib/dates/store-timezone';
import { payableCents } from '@/lib/money';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { isInBusinessDateSet } from '../business-range';
import {
  hasTakenMoney,
  isChequeMethod,
  isDrawerCash,
  isOnAccountMethod,
  isVoided,
  methodIdOf,
  saleDueCents,
  saleTenderReceivedCents,
  type TenderedSale,
} from '../sale-rules';

export interface DayCloseSale extends TenderedSale {
  id: string;
  placedAt: string;
  lifecycleStatus: string;
  cashierId: string | null;
  cashierName: string | null;
  customerName: string | null;
  subtotalCents: number;
  discountCents: number;
  taxCents: number;
  /** Of that, on goods that weren't supplied and that nobody paid for. */
  unpaidTaxCents?: number;
  shippingCents: number;
  isReturn: boolean;
  returnCents: number;
}

export interface TenderTotal {
  method: string;
  cents: number;
  count: number;
}

export interface CashierTotal {
  cashierId: string;
  cashierName: string;
  txCount: number;
  /** Their sales; a return is counted for nobody. */
  netCents: number;
}

const NOTHING = {
  grossCents: 0,
  discountCents: 0,
  returnCents: 0,
  netCents: 0,
  taxCents: 0,
  /** Taken off the tax, and part of the returns too. */
  returnTaxCents: 0,
  /** Taken off the tax, and part of what wasn't supplied. */
  notSuppliedTaxCents: 0,
  txCount: 0,
  creditExtendedCents: 0,
  /** Ordered at the door and not supplied: in the net, and neither received nor owed. */
  notSuppliedCents: 0,
  /** Of these sales alone, and shown nowhere: what the drawer should hold is `drawerCashOf` (`../money-in/lines.ts`). */
  cashExpectedCents: 0,
  receivedCents: 0,
};

type Sums = typeof NOTHING;

export interface DayCloseTotals extends Sums {
  timezone: string;
  businessDates: string[];
  basketCents: number;
  tender: TenderTotal[];
  cashiers: CashierTotal[];
}

interface DayCloseInput<Sale> {
  sales: readonly Sale[];
  timezone?: string | null;
  businessDates: readonly string[];
}

/** The sales and returns that count on these days. */
export function salesOfBusinessDates<Sale extends Pick<DayCloseSale, 'placedAt' | 'lifecycleStatus'>>(
  input: DayCloseInput<Sale>,
): Sale[] {
  const [timezone, dates] = [resolveStoreTimezone(input.timezone), new Set(input.businessDates)];
  return input.sales.filter((sale) => !isVoided(sale) && isInBusinessDateSet(sale.placedAt, timezone, dates));
}

const isReturnRow = (sale: Pick<DayCloseSale, 'isReturn' | 'totalCents'>): boolean =>
  sale.isReturn || signedCents(sale.totalCents) < 0;

export const returnAmountCents = (sale: Pick<DayCloseSale, 'returnCents' | 'totalCents'>): number =>
  Math.abs(signedCents(sale.returnCents) || signedCents(sale.totalCents));

export function computeDayClose(input: DayCloseInput<DayCloseSale>): DayCloseTotals {
  const sums = { ...NOTHING };
  const tenders = new Map<string, TenderTotal>();
  const cashiers = new Map<string, CashierTotal>();
  for (const sale of salesOfBusinessDates(input)) {
    if (isReturnRow(sale)) {
      addReturn(sums, sale);
      continue;
    }
    addSale(sums, sale);
    addToTender(tenders, sale);
    addToCashier(cashiers, sale);
  }
  return {
    ...sums,
    timezone: resolveStoreTimezone(input.timezone),
    businessDates: [...input.businessDates],
    basketCents: sums.txCount > 0 ? signedCents(sums.netCents / sums.txCount) : 0,
    tender: [...tenders.values()].sort((a, b) => b.cents - a.cents),
    cashiers: [...cashiers.values()].sort((a, b) => b.netCents - a.netCents),
  };
}

/** Of the sales alone: the day's tax leaves out what was on returns and on goods that weren't supplied. */
export const salesTaxCents = (totals: Pick<Sums, 'taxCents' | 'returnTaxCents' | 'notSuppliedTaxCents'>): number =>
  totals.taxCents + totals.returnTaxCents + totals.notSuppliedTaxCents;

/** Sales keep their tax to the hundredth, which francs don't have. What rounding takes off it belongs to the gross. */
export function inMoneyThereIs(totals: DayCloseTotals, currencyCode: string): DayCloseTotals {
  const whole = (cents: number) => payableCents(cents, currencyCode);
  const [returnTaxCents, notSuppliedTaxCents] = [whole(totals.returnTaxCents), whole(totals.notSuppliedTaxCents)];
  const taxCents = whole(salesTaxCents(totals)) - returnTaxCents - notSuppliedTaxCents;
  const rounded = { ...totals, taxCents, returnTaxCents, notSuppliedTaxCents };
  return { ...rounded, grossCents: totals.grossCents + salesTaxCents(totals) - salesTaxCents(rounded) };
}

function addReturn(sums: Sums, sale: DayCloseSale): void {
  const amount = returnAmountCents(sale);
  sums.returnCents += amount;
  sums.netCents -= amount;
  sums.taxCents -= Math.abs(signedCents(sale.taxCents));
  sums.returnTaxCents += Math.abs(signedCents(sale.taxCents));
  if (isDrawerCash(sale)) sums.cashExpectedCents -= amount;
}

function addSale(sums: Sums, sale: DayCloseSale): void {
  const received = saleTenderReceivedCents(sale);
  sums.grossCents += signedCents(sale.subtotalCents);
  sums.discountCents += signedCents(sale.discountCents);
  sums.netCents += signedCents(sale.totalCents);
  sums.taxCents += signedCents(sale.taxCents) - wholeCents(sale.unpaidTaxCents);
  sums.notSuppliedTaxCents += wholeCents(sale.unpaidTaxCents);
  sums.txCount += 1;
  sums.notSuppliedCents += wholeCents(sale.shortSupplyCents);
  sums.creditExtendedCents += creditExtendedBy(sale, received);
  sums.receivedCents += received;
  if (isDrawerCash(sale) || isChequeMethod(sale.paymentMethod)) sums.cashExpectedCents += received;
}

function creditExtendedBy(sale: DayCloseSale, receivedCents: number): number {
  if (isOnAccountMethod(sale.paymentMethod)) return signedCents(sale.totalCents);
  if (isChequeMethod(sale.paymentMethod) || !hasTakenMoney(sale)) return 0;
  // An older debt may have taken all the cash, so that the whole sale went on the account.
  const tookNothing = sale.checkoutPaidCents === 0 && methodIdOf(sale.paymentMethod) === 'cash';
  const paid = signedCents(sale.checkoutPaidCents ?? sale.amountPaidCents);
  return paid > 0 || tookNothing ? wholeCents(saleDueCents(sale) - receivedCents) : 0;
}

function addToTender(tenders: Map<string, TenderTotal>, sale: DayCloseSale): void {
  const method = methodIdOf(sale.paymentMethod);
  const tender = tenders.get(method) ?? { method, cents: 0, count: 0 };
  tender.cents += signedCents(sale.totalCents);
  tender.count += 1;
  tenders.set(method, tender);
}

function addToCashier(cashiers: Map<string, CashierTotal>, sale: DayCloseSale): void {
  const cashierId = sale.cashierId || 'unassigned';
  const cashierName = sale.cashierName?.trim() || 'Unassigned';
  const cashier = cashiers.get(cashierId) ?? { cashierId, cashierName, txCount: 0, netCents: 0 };
  cashier.txCount += 1;
  cashier.netCents += signedCents(sale.totalCents);
  cashiers.set(cashierId, cashier);
}
