/*
 * Decides what can be done with a counter ticket and builds the ticket that results. One function
 * picks the single main step from the hold flag, the stage and the money; another lists the side
 * actions whose conditions hold. The chosen id then goes to the matching apply function, which
 * returns a new ticket with one more trail entry and leaves its input untouched. Neither apply
 * function tests whether the action is currently offered, so callers should pass an id that was
 * just resolved for the same ticket.
 */
import type { IconName } from '@/components/base/Icon';
import { deviceClockTime } from '@/lib/dates/device-locale';
import { isAtOrPast, parseStage } from '@/lib/orders/fulfillment-stages';
import {
  type CounterTender,
  type CounterTicket,
  isSettled,
  isTicketClosed,
  TENDER_LABELS,
  ticketItemCount,
} from './ticket';

export interface NextAction {
  id: 'resume' | 'closed' | 'ready' | 'take_payment' | 'hand_over' | 'send_out' | 'mark_delivered';
  label: string;
  hint: string;
  icon: IconName;
  tone: 'primary' | 'success' | 'done';
  /** The step of the real workflow that it stands for. */
  mapsTo: string;
  /**
   * Marks the steps that need a tender chosen first. Without one, `applyCounterAction` records the
   * payment as cash.
   */
  needsTender?: true;
}

// biome-ignore format: a table
const STEPS = {
  resume: { id: 'resume', label: 'Resume this order', hint: 'Put back on the counter and carry on', icon: 'play-circle-outline', tone: 'primary', mapsTo: 'Clears the hold flag; fulfilment stage unchanged' },
  closed: { id: 'closed', label: 'Done — nothing to do', hint: 'Goods are out and money is settled', icon: 'checkmark-done-outline', tone: 'done', mapsTo: 'delivered · closed' },
  pay: { id: 'take_payment', label: 'Take payment', hint: 'Cash, MoMo, or card at the counter', icon: 'cash-outline', tone: 'primary', mapsTo: 'money unpaid → paid out (tender recorded on the sale)', needsTender: true },
  handOver: { id: 'hand_over', label: 'Hand to customer', hint: 'Bag it up and close the ticket', icon: 'bag-check-outline', tone: 'success', mapsTo: 'packed → delivered (counter handover, no delivery leg)' },
  sendOut: { id: 'send_out', label: 'Send out for delivery', hint: 'Give it to the rider and lock today', icon: 'bicycle-outline', tone: 'primary', mapsTo: 'packed → shipped (delivery date locked)' },
  deliver: { id: 'mark_delivered', label: 'Mark delivered', hint: 'Customer has the goods', icon: 'checkmark-done-outline', tone: 'success', mapsTo: 'shipped → delivered' },
  collect: { id: 'take_payment', label: 'Collect on delivery', hint: 'Take the money the rider brought back', icon: 'cash-outline', tone: 'primary', mapsTo: 'money unpaid → paid out (CoD settle, same as Payment Follow-up)', needsTender: true },
} satisfies Record<string, NextAction>;

/**
 * The order of the checks sets the priority: hold, then delivered, then packing, then money and
 * handover. Sample 1044 is placed and on hold, so it gets `resume` first and `ready` only once the
 * flag is cleared.
 */
export function resolveNextAction(ticket: CounterTicket): NextAction {
  const stage = parseStage(ticket.fulfillmentStatus);
  if (ticket.onHold) return STEPS.resume;
  if (stage === 'delivered') return STEPS.closed;
  if (!isAtOrPast(stage, 'packed')) {
    // Counts units rather than lines: quantities 2, 1 and 6 give "Take the 9 items off the shelf",
    // and a total of 1 drops the plural.
    const count = ticketItemCount(ticket);
    const hint = `Take the ${count} item${count === 1 ? '' : 's'} off the shelf`;
    const mapsTo = `${stage} → packed (skips batch & assign, mark picked, pack)`;
    return { id: 'ready', label: 'Mark items ready', hint, icon: 'basket-outline', tone: 'primary', mapsTo };
  }
  // Once the goods are out, unsettled money is collected before the delivery can be marked,
  // whatever `payWhen` says.
  if (stage === 'shipped') return isSettled(ticket) ? STEPS.deliver : STEPS.collect;
  // Only `now` puts payment ahead of the handover. With `later`, an unpaid packed ticket goes
  // straight on, and a delivery meets the collect step after it has shipped.
  if (!isSettled(ticket) && ticket.payWhen === 'now') return STEPS.pay;
  return ticket.handover === 'counter' ? STEPS.handOver : STEPS.sendOut;
}

/**
 * Every change to a ticket goes through here, so each one leaves a trail entry. `trail` is spread
 * last, which keeps a `change` from replacing the history.
 */
function changed(
  ticket: CounterTicket,
  change: Partial<CounterTicket>,
  label: string,
  detail: string | null = null,
): CounterTicket {
  // The id comes from the trail length, so the first entry of `counter-1041` is `counter-1041-1`.
  // Ids stay unique as long as the trail is only appended to.
  const entry = { id: `${ticket.id}-${ticket.trail.length + 1}`, label, detail, at: deviceClockTime(new Date()) };
  return { ...ticket, ...change, trail: [...ticket.trail, entry] };
}

export interface CounterOptions {
  tender?: CounterTender;
  /**
   * The complete set of short lines, not an addition to the flags already set.
   */
  shortItemIds?: readonly string[];
}

export function applyCounterAction(
  ticket: CounterTicket,
  actionId: string,
  { tender = 'cash' }: CounterOptions = {},
): CounterTicket {
  // Moves the stage only. Hold flag, money and items stay as they were.
  const moved = (fulfillmentStatus: string, label: string, detail: string) =>
    changed(ticket, { fulfillmentStatus }, label, detail);
  switch (actionId) {
    case 'ready': {
      // Counts lines, not units: three lines with one flagged short give "Packed 2 of 3 lines". A
      // short line does not stop the ticket from becoming packed.
      const [packed, all] = [ticket.items.filter(({ short }) => !short).length, ticket.items.length];
      return moved(
        'packed',
        'Items ready',
        packed === all ? 'Picked and packed in one step' : `Packed ${packed} of ${all} lines`,
      );
    }
    case 'take_payment':
      return takePayment(ticket, tender);
    case 'hand_over':
      return moved('delivered', 'Handed to customer', 'Counter handover — ticket closed');
    case 'send_out':
      return moved('shipped', 'Out for delivery', 'Delivery date locked for today');
    case 'mark_delivered':
      return moved('delivered', 'Delivered', 'Customer has the goods — ticket closed');
    case 'resume':
      return changed(ticket, { onHold: false }, 'Back on the counter');
    // An unknown id, and `closed` too, returns the very same object with no trail entry.
    default:
      return ticket;
  }
}

/**
 * Charging to account keeps the money unpaid and leaves `amountPaidCents` alone. The other tenders
 * mark the ticket paid for its full total, so sample 1041 ends with 26,700 cents paid.
 */
function takePayment(ticket: CounterTicket, tenderMethod: CounterTender): CounterTicket {
  // The wording depends on the stage at the time of payment: "Cash · collected on delivery" once
  // shipped, "Cash · at the counter" otherwise.
  const where = parseStage(ticket.fulfillmentStatus) === 'shipped' ? 'collected on delivery' : 'at the counter';
  const detail = `${TENDER_LABELS[tenderMethod]} · ${where}`;
  return tenderMethod === 'account'
    ? changed(ticket, { tenderMethod, moneyStatus: 'unpaid' }, 'Charged to account', detail)
    : changed(
        ticket,
        { tenderMethod, moneyStatus: 'paid', amountPaidCents: ticket.totalCents },
        'Payment taken',
        detail,
      );
}

interface CounterException {
  id: string;
  label: string;
  detail: string;
  icon: IconName;
  destructive?: true;
  /**
   * Tested against the current ticket each time the list is built, so a row comes and goes with
   * the ticket's state.
   */
  isOffered(ticket: CounterTicket): boolean;
}

const isOnCounter = (ticket: CounterTicket) => !isTicketClosed(ticket) && !ticket.onHold;
/**
 * Offered only while payment is not already the main step. A placed, unpaid ticket has `ready` as
 * its main step and lists this one; once packed with `payWhen` at `now`, the main step takes over
 * and the row disappears.
 */
const mayPayEarly = (ticket: CounterTicket) =>
  ticket.moneyStatus === 'unpaid' && resolveNextAction(ticket).id !== 'take_payment';

// biome-ignore format: a table
const EXCEPTIONS: CounterException[] = [
  { id: 'take_payment_now', label: 'Take payment now', detail: 'Customer wants to pay before the goods are ready', icon: 'cash-outline', isOffered: mayPayEarly },
  { id: 'mark_short', label: 'Some items are short', detail: 'Flag what you cannot supply and keep the ticket open', icon: 'alert-circle-outline', isOffered: isOnCounter },
  { id: 'hold', label: 'Put on hold', detail: 'Customer stepped away — park it', icon: 'pause-circle-outline', isOffered: isOnCounter },
  { id: 'resume', label: 'Resume order', detail: 'Back on the counter', icon: 'play-circle-outline', isOffered: ({ onHold }) => onHold },
  { id: 'print', label: 'Print receipt', detail: 'Reprint for the customer', icon: 'print-outline', isOffered: () => true },
  { id: 'open_team', label: 'Open in team workflow', detail: 'Batch, warehouse pick, packing list, delivery schedule', icon: 'people-outline', isOffered: () => true },
  { id: 'refund', label: 'Refund this sale', detail: 'Give the money back and close it out', icon: 'arrow-undo-outline', destructive: true, isOffered: isSettled },
];

/**
 * Keeps the order of the table. Printing and the team workflow are offered for every ticket, so
 * the result is never empty.
 */
export const resolveExceptions = (ticket: CounterTicket) => EXCEPTIONS.filter(({ isOffered }) => isOffered(ticket));

export function applyCounterException(
  ticket: CounterTicket,
  exceptionId: string,
  options: CounterOptions = {},
): CounterTicket {
  switch (exceptionId) {
    // Shares the main step's path, so early payment and normal payment write the same fields and
    // the same trail wording.
    case 'take_payment_now':
      return applyCounterAction(ticket, 'take_payment', options);
    case 'mark_short':
      // Leaving out `shortItemIds` acts like an empty choice and clears every short flag.
      return markShort(ticket, options.shortItemIds ?? []);
    case 'hold':
      return changed(ticket, { onHold: true }, 'Put on hold', 'Parked — stage unchanged');
    case 'resume':
      return applyCounterAction(ticket, 'resume');
    case 'refund':
      // With the status at `refunded`, `amountDueCents` returns 0 even though the paid amount is
      // reset to zero.
      return changed(
        ticket,
        { moneyStatus: 'refunded', amountPaidCents: 0 },
        'Refunded',
        'Money returned to the customer',
      );
    // `print` and `open_team` end up here too: they change nothing on the ticket, so the caller
    // has to carry them out.
    default:
      return ticket;
  }
}

/**
 * Rewrites the flag on every line from `ids`: a line that is not listed becomes available again,
 * and an id that matches no line has no effect. Quantities and the ticket total stay the same.
 */
function markShort(ticket: CounterTicket, ids: readonly string[]): CounterTicket {
  const items = ticket.items.map((item) => ({ ...item, short: ids.includes(item.id) }));
  const count = items.filter(({ short }) => short).length;
  if (count === 0)
    return changed(ticket, { items, shortNote: null }, 'Short stock cleared', 'All lines available again');
  const shortNote = `${count} line(s) short — customer told`;
  return changed(ticket, { items, shortNote }, 'Short stock flagged', `${count} line(s) cannot be supplied`);
}
