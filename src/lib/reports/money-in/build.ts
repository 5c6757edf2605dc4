import { businessHourOf } from '@/lib/dates/business-hour';
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';
import { chequeRowCountsInOpenTotals, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { signedCents, sumCents } from '@/lib/sales/cents';
import { compareText } from '@/lib/text/compare-text';
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';
import { isChequeMethod, isVoided, saleTenderReceivedCents } from '../sale-rules';
import { ledgerEvents } from './ledger-lines';
import { heldCents, refundEvent, tenderCents, tenderEvent, voidedMoney } from './sale-lines';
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
  type VoidedMoney,
} from './types';

const SALES_A_STEP = 500;

const totalOf = (events: readonly MoneyInEvent[]): number => sumCents(events, (event) => event.amountCents);

/** The money that really reached the shop in a period: what sales took and what was paid on accounts, each once. */
export function buildMoneyIn(input: MoneyInInput): MoneyInResult {
  const steps = moneyInSteps(input);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

/** The same for a caller that mustn't hold the thread for a year of sales: it may pause wherever this yields. */
export function* moneyInSteps(input: MoneyInInput): Generator<void, MoneyInResult> {
  const timezone = resolveStoreTimezone(input.timezone);
  const sales = input.sales.filter((sale) => !sale.deleted);
  const view = viewOf(input, sales, timezone);
  const { payments, handedBack } = yield* ledgerEvents(input, view);
  const paymentsBySale = groupBy(payments, (payment) => payment.saleId);

  const tally = newTally();
  for (const [at, sale] of sales.entries()) {
    if (at % SALES_A_STEP === 0) yield;
    const own = paymentsBySale.get(sale.id) ?? [];
    addSale(tally, sale, own, view);
    if (sale.voided) tally.voided.push(...voidedMoney(sale, own, handedBack.get(sale.id) ?? [], view));
  }
  yield;
  const events = newestFirst([...tally.tenders, ...payments.filter(view.shows)]);
  const refunds = newestFirst(tally.refunds);
  yield;
  const activeDates = () => new Set([...tally.placedOn, ...[...events, ...refunds].map((line) => line.businessDate)]);
  return {
    ...totalsOf(events, refunds),
    heldCents: tally.heldCents,
    chequePipeline: currentChequePipeline(input.ledger.filter((row) => view.isOwn(row.recordedBy))),
    events,
    refunds,
    voided: tally.voided,
    lifetimeBySale: tally.lifetimeBySale,
    dayClose: tally.check,
    timezone,
    businessDates: input.allDates ? [...activeDates()].sort() : [...input.businessDates],
  };
}

const newestFirst = (lines: MoneyInEvent[]) => lines.sort((a, b) => compareText(b.at, a.at));

type View = ReturnType<typeof viewOf>;

/** Which days and whose money are asked for. */
function viewOf(input: MoneyInInput, sales: readonly MoneyInSale[], timezone: string) {
  const period = new Set(input.businessDates.filter(Boolean));
  const byId = new Map<string | null, MoneyInSale>();
  for (const sale of sales) byId.set(sale.id, sale);
  const dateOf = (instant: string | null) => (instant && businessHourOf(instant, timezone)?.ymd) || null;
  const isInPeriod = (date: string | null) => date !== null && (input.allDates || period.has(date));
  const isOwn = (actorId: string | null) => input.scope !== 'own' || (!!actorId && actorId === input.actorId);
  const calendar: MoneyInCalendar = {
    dateOf,
    saleOf: (saleId) => byId.get(saleId),
    isPlacedInPeriod: (saleId) => isInPeriod(dateOf(byId.get(saleId)?.placedAt ?? null)),
  };
  return {
    ...calendar,
    isInPeriod,
    isOwn,
    shows: (line: MoneyInEvent) => isOwn(line.actorId) && isInPeriod(line.businessDate),
    asSeen: (refund: MoneyInEvent | null) => (input.scope === 'own' ? outOfDrawer(refund) : refund),
  };
}

/** A seller holds their own refunds against their drawer. What a manager brought never was in it. */
function outOfDrawer(refund: MoneyInEvent | null): MoneyInEvent | null {
  const amountCents = refund ? refund.amountCents - (refund.broughtCents ?? 0) : 0;
  return refund && amountCents > 0 ? { ...refund, amountCents, broughtCents: 0 } : null;
}

interface Tally {
  tenders: MoneyInEvent[];
  refunds: MoneyInEvent[];
  voided: VoidedMoney[];
  heldCents: number;
  placedOn: Set<string>;
  lifetimeBySale: Map<string, number>;
  check: MoneyInDayCloseCheck;
}

const newTally = (): Tally => ({
  tenders: [],
  refunds: [],
  voided: [],
  heldCents: 0,
  placedOn: new Set(),
  lifetimeBySale: new Map(),
  check: {
    receivedCents: 0,
    saleTimeDatedInPeriodCents: 0,
    fundsDatedOutsidePlacedDayCents: 0,
    adjustmentCents: 0,
    chequeAdjustmentCents: 0,
  },
});

function addSale(tally: Tally, sale: MoneyInSale, payments: readonly MoneyInEvent[], view: View): void {
  const cents = tenderCents(sale, payments);
  const lifetime = cents + totalOf(payments);
  if (lifetime !== 0) tally.lifetimeBySale.set(sale.id, lifetime);
  const tender = tenderEvent(sale, cents, view);
  if (tender && view.shows(tender)) tally.tenders.push(tender);
  const refund = view.asSeen(refundEvent(sale, view));
  if (refund && view.shows(refund)) tally.refunds.push(refund);

  const placedOn = view.dateOf(sale.placedAt);
  if (!placedOn || !view.isInPeriod(placedOn)) return;
  addToDayCloseCheck(tally.check, sale, tender, view);
  if (!view.isOwn(sale.cashierId)) return;
  tally.placedOn.add(placedOn);
  tally.heldCents += heldCents(sale, totalOf(payments));
}

function addToDayCloseCheck(
  check: MoneyInDayCloseCheck,
  sale: MoneyInSale,
  tender: MoneyInEvent | null,
  view: View,
): void {
  const received = sale.isReturn || isVoided(sale) ? 0 : saleTenderReceivedCents(sale);
  const tendered = tender?.amountCents ?? 0;
  check.receivedCents += received;
  check.adjustmentCents += received - tendered;
  if (isChequeMethod(sale.paymentMethod)) check.chequeAdjustmentCents += received - tendered;
  if (view.isInPeriod(tender?.businessDate ?? null)) check.saleTimeDatedInPeriodCents += tendered;
  else check.fundsDatedOutsidePlacedDayCents += tendered;
}

function totalsOf(events: readonly MoneyInEvent[], refunds: readonly MoneyInEvent[]) {
  const tally = <Key extends string>(keys: readonly Key[], keyOf: (event: MoneyInEvent) => Key) => {
    const groups = groupBy(events, keyOf);
    return keys.map((key) => {
      const group = groups.get(key) ?? [];
      // One payment or cheque stands in several lines when it pays several debts.
      return { key, cents: totalOf(group), count: new Set(group.map(({ ledgerId, id }) => ledgerId ?? id)).size };
    });
  };
  // A refund names the sale of its goods, which is a change of its own.
  const changes = [
    ...events.map((line) => ({ ...line, change: line.ledgerId ?? line.saleId })),
    ...refunds.map((line) => ({ ...line, change: line.ledgerId })),
  ];
  return {
    totalCents: totalOf(events),
    refundsCents: totalOf(refunds),
    byMethod: tally(METHOD_KEYS, (event) => event.method),
    bySource: tally(SOURCE_KEYS, (event) => event.source),
    methodNotRecordedCount: events.filter((event) => event.methodNotRecorded).length,
    pendingSyncCount: new Set(changes.flatMap(({ synced, change, id }) => (synced ? [] : (change ?? id)))).size,
  };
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
