/*
 * Writes an order as plain text: its head, items, totals, payment summary, timeline and closing
 * notes. The figures come ready from the context, and the caller supplies the formats for money
 * and dates. buildOrderTimelineStatementText lays out the sections and stepLines writes each step.
 * The smaller helpers hold wording and rules for single lines.
 */
import { customerBalanceAfterLabel } from '@/lib/receivables/running-balance';
import { paidTowardEarlierBalanceLine } from '@/lib/sales/paid-labels';
import type { SaleItemLine } from '@/lib/sales/sale-record';
import {
  type FormatDate,
  type FormatMoney,
  joinFacts,
  type OrderTimelineContext,
  type OrderTimelineEvent,
} from './records';
import { TIMELINE_SYNC_STATE_LABEL } from './sync-states';
import type { TimelineReconciliation, TotalsBreakdownLine } from './totals';

/**
 * The lines are built before the condition is looked at, so they must not fail when it is false.
 * That is why the reconciliation note uses a conditional expression: reconciliationText would
 * throw on null.
 */
const when = (condition: unknown, ...lines: string[]) => (condition ? lines : []);

/**
 * An empty unit name falls through to the abbreviation, and without either the quantity stands
 * alone.
 */
export function itemQuantityText(item: SaleItemLine, money: FormatMoney): string {
  const unit = item.selectedUomName || item.selectedUomAbbreviation;
  return `${item.selectedQuantity}${unit ? ` ${unit}` : ''} x ${money(item.unitPriceCents)}`;
}

export const totalsLineAmount = ({ cents, negative }: TotalsBreakdownLine, money: FormatMoney): string =>
  `${negative ? '-' : ''}${money(cents)}`;

/** The story of how it was split stands in place of a step's amount. */
export const shownAmountCents = ({ amountCents, debtStoryLines }: OrderTimelineEvent): number =>
  debtStoryLines?.length ? 0 : Math.max(0, amountCents ?? 0);

/**
 * Starts in lower case because the statement puts 'Note: ' in front of it.
 */
export const reconciliationText = ({ storyLeftCents, owedCents }: TimelineReconciliation, money: FormatMoney): string =>
  `the timeline ends at ${money(storyLeftCents)} owed but the summary says ${money(owedCents)}. Check the records.`;

function stepLines(step: OrderTimelineEvent, money: FormatMoney, formatDate: FormatDate): string[] {
  // The balance is compared with undefined and not tested for truth, so a customer who ends at 0
  // still gets a balance line.
  const { customerBalanceAfterCents: balance, syncState } = step;
  // Facts that don't apply come out as false, null, undefined or empty, and are filtered out
  // below. A step of 5000 with debt story lines shows those lines and no amount.
  const facts = [
    step.detail,
    ...(step.detailLines ?? []),
    ...(step.debtStoryLines ?? []),
    shownAmountCents(step) > 0 && money(shownAmountCents(step)),
    balance !== undefined && customerBalanceAfterLabel(balance, money),
    syncState && TIMELINE_SYNC_STATE_LABEL[syncState],
  ];
  return [
    joinFacts(formatDate(step.at), step.title, step.actorName),
    ...facts.filter(Boolean).map((fact) => `  ${fact}`),
  ];
}

export function buildOrderTimelineStatementText(
  context: OrderTimelineContext,
  { formatMoney: money, formatDate }: { formatMoney: FormatMoney; formatDate: FormatDate },
): string {
  const { detail, loadIssues, reconciliation } = context;
  const summary = context.moneySummary.presentation;
  // Null means that no such figure is known; it counts as 0 and leaves the line out.
  const earlierCents = summary.paidTowardEarlierBalanceCents ?? 0;
  // The empty strings are the blank lines between sections, so this list must not be filtered for
  // empty values as the facts of a step are.
  return [
    `Order ${context.shortRef}`,
    joinFacts(formatDate(detail.createdAt), context.channelLabel, detail.cashierName),
    ...when(detail.customerName, `Customer: ${detail.customerName}`),
    `Status: ${context.commercial.statusLabel}`,
    '',
    'Items',
    ...detail.items.map((item) => {
      // The returned count is only noted; the quantity and subtotal before it are printed as the
      // item holds them.
      const returned = item.returnedQuantity > 0 ? ` (returned ${item.returnedQuantity})` : '';
      return `- ${item.productName}: ${itemQuantityText(item, money)} = ${money(item.subtotalCents)}${returned}`;
    }),
    ...context.totalsBreakdown.map((line) => `${line.label}: ${totalsLineAmount(line, money)}`),
    '',
    'Payment summary',
    `Total: ${money(summary.totalCents)}`,
    ...summary.takenOffRows.map(({ label, cents }) => `${label}: -${money(cents)}`),
    ...summary.paidRows.map(({ label, cents }) => `${label}: ${money(cents)}`),
    `Still owed: ${money(summary.owedCents)}`,
    ...when(earlierCents > 0, paidTowardEarlierBalanceLine(money(earlierCents))),
    ...summary.pendingChequeRows.map(({ label, cents }) => `${label}: ${money(cents)} (not yet cleared)`),
    '',
    'Timeline',
    ...context.timeline.flatMap((step) => stepLines(step, money, formatDate)),
    ...when(loadIssues.length, '', `Note: could not read ${loadIssues.join(', ')}. This statement may be incomplete.`),
    ...(reconciliation ? ['', `Note: ${reconciliationText(reconciliation, money)}`] : []),
  ].join('\n');
}
