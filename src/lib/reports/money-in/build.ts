import { businessHourOf } from '@/lib/dates/business-hour';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';
import { chequeRowCountsInOpenTotals, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { signedCents, sumCents } from '@/lib/sales/cents';
import { compareText } from '@/lib/text/compare-text';
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';
import { isChequeMethod, isVoided, saleDueCents, saleTenderReceivedCents } from '../sale-rules';
import { ledgerEvents } from './ledger-lines';
import { isSaleOfGoods, refundEvent, tenderCents, tenderEvent } from './sale-lines';
import {
  METHOD_KEYS,
  type MoneyInCalendar,
  type MoneyInChequePipeline,
  type MoneyInDayCloseCheck,
  type MoneyInEvent,
  type MoneyInInput,
  type MoneyInLedgerRow,
  type MoneyInResult,
  type MoneyInSale,
  SOURCE_KEYS,
} from './types';

const HELD_FUNDS = ['in_escrow', 'awaiting_buyer_confirmation', 'payout_queued', 'held'];

export const totalOf = (events: readonly MoneyInEvent[]): number => sumCents(events, (event) => event.amountCents);

/** The money that really reached the shop in a period: what sales took and what was paid on accounts, each once. */
export function buildMoneyIn(input: MoneyInInput): MoneyInResult {
  const timezone = resolveStoreTimezone(input.timezone);
  const sales = input.sales.filter((sale) => !sale.deleted);
  const period = new Set(input.businessDates.filter(Boolean));
  const isInPeriod = (date: string | null) => date !== null && (input.allDates || period.has(date));
  const isVisible = (actorId: string | null) => input.scope !== 'own' || (!!actorId && actorId === input.actorId);
  const calendar = calendarOf(sales, timezone, isInPeriod);

  const payments = ledgerEvents(input, calendar);
  const { tenders, lifetimeBySale } = tendersOf(sales, payments, calendar);
  const shown = (lines: MoneyInEvent[]) =>
    lines
      .filter((line) => isVisible(line.actorId) && isInPeriod(line.businessDate))
      .sort((a, b) => compareText(b.at, a.at));
  const events = shown([...tenders, ...payments]);
  const refunds = shown(sales.flatMap((sale) => refundEvent(sale, calendar) ?? []));

  const placed = sales.filter((sale) => calendar.isPlacedInPeriod(sale.id));
  const ownPlaced = placed.filter((sale) => isVisible(sale.cashierId));
  const held = ownPlaced.filter((sale) => HELD_FUNDS.includes(sale.storeFundsStatus) && isSaleOfGoods(sale));
  return {
    ...totalsOf(events, refunds),
    heldCents: sumCents(held, saleDueCents),
    chequePipeline: currentChequePipeline(input.ledger.filter((row) => isVisible(row.recordedBy))),
    events,
    refunds,
    lifetimeBySale,
    dayClose: buildDayCloseCheck(placed, tenders, calendar, isInPeriod),
    timezone,
    businessDates: input.allDates
      ? activeDates(ownPlaced, [...events, ...refunds], calendar)
      : [...input.businessDates],
  };
}

type PeriodTest = (date: string | null) => boolean;

function calendarOf(sales: readonly MoneyInSale[], timezone: string, isInPeriod: PeriodTest): MoneyInCalendar {
  const dateOf = (instant: string | null) => businessHourOf(instant, timezone)?.ymd ?? null;
  const byId = new Map(sales.map((sale) => [sale.id, { sale, isPlaced: isInPeriod(dateOf(sale.placedAt)) }]));
  return {
    dateOf,
    saleOf: (saleId) => byId.get(saleId ?? '')?.sale,
    isPlacedInPeriod: (saleId) => byId.get(saleId ?? '')?.isPlaced ?? false,
  };
}

function tendersOf(sales: readonly MoneyInSale[], payments: readonly MoneyInEvent[], calendar: MoneyInCalendar) {
  const paymentsBySale = groupBy(payments, (payment) => payment.saleId);
  const tenders: MoneyInEvent[] = [];
  const lifetimeBySale = new Map<string, number>();
  for (const sale of sales) {
    const linked = paymentsBySale.get(sale.id) ?? [];
    const cents = tenderCents(sale, linked);
    const lifetime = cents + totalOf(linked);
    if (lifetime !== 0) lifetimeBySale.set(sale.id, lifetime);
    const event = tenderEvent(sale, cents, calendar);
    if (event) tenders.push(event);
  }
  return { tenders, lifetimeBySale };
}

function totalsOf(events: readonly MoneyInEvent[], refunds: readonly MoneyInEvent[]) {
  const tally = <Key extends string>(keys: readonly Key[], keyOf: (event: MoneyInEvent) => Key) => {
    const groups = groupBy(events, keyOf);
    return keys.map((key) => ({ key, cents: totalOf(groups.get(key) ?? []), count: groups.get(key)?.length ?? 0 }));
  };
  const unsent = [...events, ...refunds].filter((line) => !line.synced);
  return {
    totalCents: totalOf(events),
    refundsCents: totalOf(refunds),
    byMethod: tally(METHOD_KEYS, (event) => event.method),
    bySource: tally(SOURCE_KEYS, (event) => event.source),
    methodNotRecordedCount: events.filter((event) => event.methodNotRecorded).length,
    pendingSyncCount: new Set(unsent.map((line) => line.ledgerId ?? line.saleId ?? line.id)).size,
  };
}

function activeDates(sales: readonly MoneyInSale[], lines: readonly MoneyInEvent[], calendar: MoneyInCalendar) {
  const dates = new Set(lines.map((line) => line.businessDate));
  for (const sale of sales) dates.add(calendar.dateOf(sale.placedAt) ?? '');
  return [...dates].filter(Boolean).sort();
}

/** The cheques that are neither money nor lost yet, whenever they were taken. */
function currentChequePipeline(ledger: readonly MoneyInLedgerRow[]): MoneyInChequePipeline {
  const open = ledger
    .filter((row) => !row.deleted && isChequeMethod(row.type))
    .map((row) => ({
      cents: Math.abs(signedCents(row.amountCents)),
      status: wordOf(parseChequeDetails(row.chequeDetails)?.status),
    }))
    .filter(({ cents, status }) => cents > 0 && chequeRowCountsInOpenTotals(status));
  const depositedCount = open.filter(({ status }) => status === 'deposited').length;
  return {
    totalCents: sumCents(open, ({ cents }) => cents),
    count: open.length,
    depositedCount,
    issuedCount: open.length - depositedCount,
  };
}

function buildDayCloseCheck(
  placed: readonly MoneyInSale[],
  tenders: readonly MoneyInEvent[],
  calendar: MoneyInCalendar,
  isInPeriod: PeriodTest,
): MoneyInDayCloseCheck {
  const counted = placed.filter((sale) => !sale.isReturn && !isVoided(sale));
  const ofPlaced = tenders.filter((tender) => calendar.isPlacedInPeriod(tender.saleId));
  const inPeriodCents = totalOf(ofPlaced.filter((tender) => isInPeriod(tender.businessDate)));
  const receivedCents = sumCents(counted, saleTenderReceivedCents);
  const byCheque = counted.filter((sale) => isChequeMethod(sale.paymentMethod));
  const chequeIds = new Set<string | null>(byCheque.map((sale) => sale.id));
  return {
    receivedCents,
    saleTimeDatedInPeriodCents: inPeriodCents,
    fundsDatedOutsidePlacedDayCents: totalOf(ofPlaced) - inPeriodCents,
    adjustmentCents: receivedCents - totalOf(ofPlaced),
    chequeAdjustmentCents:
      sumCents(byCheque, saleTenderReceivedCents) - totalOf(ofPlaced.filter(({ saleId }) => chequeIds.has(saleId))),
  };
}
