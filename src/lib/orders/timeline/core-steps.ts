/*
 * Builds the main steps of an order's timeline: placed, fulfilled, paid, charged, reversed and
 * cancelled. Separate helpers each return a list, empty when there is nothing to tell, and one
 * merge puts them all in order of time. The helpers look at each other's ground so that a fact
 * isn't told twice, as with a charge that a cheque already tells. The step for an undone sale is
 * built on its own, for a caller to merge in.
 */
import { getCreditTypeLabel } from '@/lib/receivables/credit-notes';
import { timeOf } from '@/lib/receivables/running-balance';
import { wholeCents } from '@/lib/sales/cents';
import { isLegacyPartialPaymentDebit } from '@/lib/sales/sale-charge';
import { trimmedText, wordOf } from '@/lib/values/words';
import {
  formatOrderTimelineDetail,
  isChargeLedgerRow,
  isOfType,
  isOrderCancelReversalRow,
  orderCancelReasonFromNotes,
  sizeOf,
} from './ledger';
import {
  type FulfillmentMilestone,
  joinFacts,
  type LedgerTimelineRow,
  type OrderTimelineEvent,
  PLAIN_STEP,
} from './records';
import { buildLedgerTenderPaymentEvents, type LedgerStepsInput } from './tender-steps';

type Text = string | null | undefined;

/** At one instant. Every other kind, payments above all, stands at 2. */
const KIND_RANKS: Partial<Record<OrderTimelineEvent['kind'], number>> = {
  sale_created: 0,
  ledger_charge: 1,
  charge_reversed: 3,
  fulfillment: 4,
  order_cancelled: 5,
  undo_sale: 6,
};

/**
 * The id decides last, so the order doesn't depend on which list a step came from. A charge and a
 * payment at one instant stand as 1 and 2, charge first.
 */
export const compareOrderTimelineEvents = (a: OrderTimelineEvent, b: OrderTimelineEvent): number =>
  timeOf(a.at) - timeOf(b.at) || (KIND_RANKS[a.kind] ?? 2) - (KIND_RANKS[b.kind] ?? 2) || a.id.localeCompare(b.id);

/**
 * `flat` makes a new array, so the sort leaves the lists that were passed in as they are.
 */
export const mergeOrderTimelineEvents = (...lists: (readonly OrderTimelineEvent[])[]): OrderTimelineEvent[] =>
  lists.flat().sort(compareOrderTimelineEvents);

/**
 * The omitted field is worked out from `saleOwedCents` when the payment steps are built, so
 * callers can't pass one that disagrees.
 */
interface CoreStepsInput extends Omit<LedgerStepsInput, 'checkoutSaleFullyPaid'> {
  saleCreatedAt: string;
  fulfillmentStatus?: Text;
  fulfillmentStatusAt?: Text;
  fulfillmentMilestones?: readonly FulfillmentMilestone[];
  saleOwedCents?: number;
  cancelledAt?: Text;
  cancelReason?: Text;
}

export function buildOrderTimelineEvents(sale: CoreStepsInput): OrderTimelineEvent[] {
  return mergeOrderTimelineEvents(
    [{ ...PLAIN_STEP, id: `sale-${sale.saleId}`, at: sale.saleCreatedAt, kind: 'sale_created', title: 'Order placed' }],
    fulfilmentSteps(sale),
    buildLedgerTenderPaymentEvents({ ...sale, checkoutSaleFullyPaid: wholeCents(sale.saleOwedCents) === 0 }),
    sale.ledgerRows.flatMap((row) => chargeSteps(row, sale)),
    cancellationSteps(sale),
  );
}

const CANCELLED = ['cancelled', 'canceled'];
/**
 * Statuses that get no step of their own: nothing has happened yet, or cancellationSteps tells it.
 */
const UNTOLD_STATUSES = ['', 'not_required', 'pending', 'placed', ...CANCELLED];

function fulfilmentSteps(sale: CoreStepsInput): OrderTimelineEvent[] {
  const { saleId, fulfillmentStatusAt: statusAt, fulfillmentMilestones: milestones = [] } = sale;
  const status = wordOf(sale.fulfillmentStatus);
  // Makes a status readable: `out_for_delivery` becomes "Out For Delivery".
  const label = status.replace(/[_-]+/g, ' ').replace(/\b\w/g, (letter) => letter.toUpperCase());
  // Stands in for a status that no milestone covers. Without a time of its own it falls back to
  // the moment of the sale.
  const current: FulfillmentMilestone = {
    key: status,
    title: 'Fulfilment updated',
    at: trimmedText(statusAt) ?? sale.saleCreatedAt,
    detail: joinFacts(label, statusAt && 'current status, the exact change time was not recorded'),
  };
  const isTold = UNTOLD_STATUSES.includes(status) || milestones.some(({ coversStatus }) => coversStatus === status);
  // A milestone with a blank time has no place in the order and is left out.
  return [...(isTold ? [] : [current]), ...milestones.filter(({ at }) => at.trim())].map(
    ({ key, title, at, detail = null, actorName = null }) => ({
      ...PLAIN_STEP,
      // A batch's "picked" and the status "picked" are two steps.
      id: `fulfil-${saleId}-${key}${title === current.title && milestones.some((own) => own.key === key) ? '-status' : ''}`,
      kind: 'fulfillment',
      at,
      title,
      detail,
      actorName,
    }),
  );
}

/**
 * Gives one step or none. Reversals are tested first, as they have their own title and tone and
 * must not be read as a charge.
 */
function chargeSteps(row: LedgerTimelineRow, sale: CoreStepsInput): OrderTimelineEvent[] {
  const note = formatOrderTimelineDetail(row.notes, sale.saleId);
  const step = { at: row.createdAt, amountCents: sizeOf(row), actorName: row.actorName, creditTransactionId: row.id };
  if (isOrderCancelReversalRow(row)) {
    const detail = orderCancelReasonFromNotes(row.notes) ?? note;
    return [
      { ...step, id: `rev-${row.id}`, kind: 'charge_reversed', title: 'Charge reversed', detail, tone: 'success' },
    ];
  }
  // A debit of 5000 beside a cheque of 5000 is one event to the reader, and the cheque's steps
  // tell it. They are matched by size alone.
  const isToldByCheque =
    isOfType(row, 'debit') &&
    sizeOf(row) > 0 &&
    sale.ledgerRows.some((other) => isOfType(other, 'cheque') && sizeOf(other) === sizeOf(row));
  if (!isChargeLedgerRow(row) || isToldByCheque) return [];
  // The debit for the rest of a part payment keeps its amount in the ledger after it is paid, so
  // the amount owed decides whether it still reads as a warning.
  const isSettled = isLegacyPartialPaymentDebit(row) && wholeCents(sale.saleOwedCents) === 0;
  return [
    {
      ...step,
      id: `charge-${row.id}`,
      kind: 'ledger_charge',
      title: getCreditTypeLabel(row.type, row.chequeDetails, row.notes),
      detail: isSettled ? 'Settled on this order' : note,
      tone: isSettled ? 'neutral' : 'warning',
    },
  ];
}

function cancellationSteps(sale: CoreStepsInput): OrderTimelineEvent[] {
  const at = trimmedText(sale.cancelledAt);
  // Either sign is enough: a cancellation time, or a cancelled status without one. In the second
  // case the step takes the time of the sale, and its rank puts it after "Order placed".
  if (!at && !CANCELLED.includes(wordOf(sale.fulfillmentStatus))) return [];
  return [
    {
      ...PLAIN_STEP,
      id: `cancel-${sale.saleId}`,
      at: at ?? sale.saleCreatedAt,
      kind: 'order_cancelled',
      title: 'Order cancelled',
      detail: trimmedText(sale.cancelReason),
      tone: 'danger',
    },
  ];
}

export interface UndoFacts {
  /** Of a return its own id, as a sale can have several. */
  saleId: string;
  operatorName?: Text;
  approverName?: Text;
  refundLabel?: Text;
  refundCents?: number | null;
  at?: Text;
}

/**
 * With no operator, just the approver is named, or null comes back if there is none. An approver
 * who is the operator, or is missing, reads as approval with their own PIN.
 */
function whoUndid(operator: string | null, approver: string | null): string | null {
  if (!operator) return approver && `Who: Approved by ${approver}.`;
  return `Who: ${operator}. ${approver && approver !== operator ? `Approved by ${approver}.` : 'Approved with their own PIN.'}`;
}

export function undoSaleTimelineEvent(undo: UndoFacts): OrderTimelineEvent | null {
  const [operator, approver] = [trimmedText(undo.operatorName), trimmedText(undo.approverName)];
  // A refund amount alone makes no step: it takes a name or a refund label.
  if (!operator && !approver && !undo.refundLabel) return null;
  return {
    id: `undo-${undo.saleId}`,
    at: undo.at || new Date(0).toISOString(),
    kind: 'undo_sale',
    title: joinFacts('Undo sale', undo.refundLabel),
    detail: whoUndid(operator, approver),
    amountCents: undo.refundCents ?? null,
    actorName: operator ?? approver,
    tone: 'neutral',
  };
}
