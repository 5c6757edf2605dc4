/*
 * Decides which steps a ticket offers, which comes next, and whether a command may run. Each step
 * has a function that returns null when it doesn't apply, or an action with the block that holds
 * it back. The blocked ones stay in the list so that their message can be shown. A command is
 * later judged against those stored actions, so the same rules cover both the drawing and the
 * doing. Settling also has its amount and method checked.
 */
import {
  COD_BALANCE_CHANGED_MESSAGE,
  COD_CHEQUE_NOT_CLEARED_MESSAGE,
  COD_ON_ACCOUNT_NOT_AVAILABLE_MESSAGE,
  COD_UNPAID_DELIVERY_MESSAGE,
  decideCodDelivery,
} from '@/lib/sales/cod';
import { isAtOrPast } from '../fulfillment-stages';
import { CONNECT_TO_SHORT_PICK_MESSAGE } from '../short-pick';
import { isOnAccountMoney, isWaitingOnCheque, outstandingCentsOf } from './money';
import type { FulfilmentTicket, TicketAction, TicketBlock, TicketCommand, TicketViewer } from './types';

// The steps of a ticket: the goods, the money, the handover. The screen draws them, and each command passes them.

type Ticket = Omit<FulfilmentTicket, 'actions' | 'next'>;

const block = (reason: TicketBlock['reason'], message: string): TicketBlock => ({ reason, message });

export const outOfOrder = (message = 'This step is not available on this ticket yet.') =>
  block('out_of_order', message);

export function deriveTicketActions(ticket: Ticket, viewer: TicketViewer): Pick<FulfilmentTicket, 'actions' | 'next'> {
  const goods = confirmGoods(ticket, viewer);
  const payment = settle(ticket, viewer);
  const out = sendOut(ticket, viewer);
  // This looks only at why payment is blocked: 'out_of_order' means nobody can take it here, while
  // a missing permission or connection still leaves it as the step to ask for.
  const handover = complete(ticket, viewer);
  // What stands on an account isn't asked for at the counter, nor what only the marketplace can take.
  const isAskedFor = !isOnAccountMoney(ticket.money) && payment?.blocked?.reason !== 'out_of_order';
  // The order of this list is the order of work. Goods drop out once packed, even where deferred
  // goods can still be confirmed, and a blocked step still counts as next.
  const inTurn = [isPacked(ticket) ? null : goods, out, isAskedFor ? payment : null, handover];
  return {
    actions: [shortPick(ticket, viewer), goods, payment, out, handover].filter((one) => one !== null),
    next: inTurn.find((one) => one !== null) ?? null,
  };
}

const isPacked = ({ stage }: Ticket) => isAtOrPast(stage, 'packed');

/**
 * The first reason that applies is shown. Only an explicit false means permissions are still
 * loading; undefined counts as ready.
 */
function refusalOf(viewer: TicketViewer, isAllowed: boolean, what: string): TicketBlock | null {
  if (viewer.permissionsReady === false) return block('needs_permission', 'Checking your permissions…');
  if (!isAllowed) return block('needs_permission', `You need permission to ${what}.`);
  return viewer.deviceWritable ? null : block('read_only', 'This device must sync before it can record anything more.');
}

const fulfilRefusal = (viewer: TicketViewer) => refusalOf(viewer, viewer.canFulfil, 'fulfil orders');

function shortPick(ticket: Ticket, viewer: TicketViewer): TicketAction | null {
  // One decided line closes the step for the whole ticket. The length check is needed because
  // every() is true for an empty list.
  const isOpen = ticket.lines.length > 0 && ticket.lines.every((line) => line.fulfilledSelectedQuantity === null);
  if (!isOpen || isPacked(ticket)) return null;
  const needsServer = ticket.authority.kind === 'marketplace' && !viewer.online;
  return {
    command: { type: 'short_pick', lines: [] },
    label: "Can't supply some",
    icon: 'remove-circle-outline',
    blocked: fulfilRefusal(viewer) ?? (needsServer ? block('needs_connection', CONNECT_TO_SHORT_PICK_MESSAGE) : null),
  };
}

function confirmGoods(ticket: Ticket, viewer: TicketViewer): TicketAction | null {
  // Packing normally ends this step, but goods of a later delivery can still be confirmed after
  // it, up to 'delivered'.
  if (ticket.stage === 'delivered' || (isPacked(ticket) && ticket.goods.kind !== 'deferred')) return null;
  return {
    command: { type: 'confirm_goods' },
    label: 'Confirm goods',
    icon: 'cube-outline',
    blocked: fulfilRefusal(viewer),
  };
}

function sendOut(ticket: Ticket, viewer: TicketViewer): TicketAction | null {
  // Offered at exactly 'packed', unlike isPacked, which also holds for later stages.
  if (ticket.stage !== 'packed' || ticket.handover.kind !== 'delivery') return null;
  const label = 'Send out for delivery';
  return { command: { type: 'send_out' }, label, icon: 'bicycle-outline', blocked: fulfilRefusal(viewer) };
}

function settle({ money }: Ticket, viewer: TicketViewer): TicketAction | null {
  if (money.kind !== 'owing' || money.outstandingCents <= 0) return null;
  // Keeps the amount as it was when the ticket was built, so commandAllowed can notice that the
  // balance has moved since.
  const command = { type: 'settle', method: 'cash', shownCents: money.outstandingCents } as const;
  const action = { command, label: 'Take payment', icon: 'cash-outline' } as const;
  const refusal = refusalOf(viewer, viewer.canTakePayment, 'take payment');
  if (money.origin === 'pos') return { ...action, blocked: refusal };
  // Comes before the permission check, since no permission would help here, and
  // deriveTicketActions relies on this reason.
  if (!money.canConfirmPayment)
    return { ...action, blocked: outOfOrder('The buyer pays for this order on the marketplace.') };
  const offline = viewer.online ? null : block('needs_connection', 'Connect to take payment for a marketplace order.');
  return { ...action, blocked: refusal ?? offline };
}

/**
 * An unpaid cash-on-delivery balance is named ahead of permission and stage. commandAllowed looks
 * for exactly that reason before it considers an override.
 */
function complete(ticket: Ticket, viewer: TicketViewer): TicketAction | null {
  if (ticket.stage === 'delivered') return null;
  const unpaid = isWaitingOnCheque(ticket) ? COD_CHEQUE_NOT_CLEARED_MESSAGE : COD_UNPAID_DELIVERY_MESSAGE;
  const tooEarly = isPacked(ticket) ? null : outOfOrder('Confirm the goods first.');
  return {
    command: { type: 'complete' },
    label: 'Hand over',
    icon: 'checkmark-done-outline',
    blocked: ticket.codDelivery ? block('cod_unpaid', unpaid) : (fulfilRefusal(viewer) ?? tooEarly),
  };
}

/** Null when the command may run. */
export function commandAllowed(ticket: FulfilmentTicket, command: TicketCommand): TicketBlock | null {
  const offered = ticket.actions.filter((action) => action.command.type === command.type);
  // One unblocked action of the type is enough. Without any, the first block is the answer, and a
  // type the ticket doesn't offer is out of order.
  const refusal = offered.some(({ blocked }) => !blocked) ? null : (offered[0]?.blocked ?? outOfOrder());
  // A reason given for the override matters only against 'cod_unpaid'; other refusals stand. An
  // empty reason still goes to decideCodDelivery, which has the last word.
  if (command.type === 'complete' && command.codOverrideReason !== undefined && refusal?.reason === 'cod_unpaid') {
    const decision = decideCodDelivery({ ...ticket.codDelivery, overrideReason: command.codOverrideReason });
    return decision.ok ? null : block(decision.reason, decision.message);
  }
  if (refusal || command.type !== 'settle') return refusal;
  // Without a shown amount the current one is used and the comparison passes. If the screen showed
  // 7000 and 5000 is now owed, the payment is refused.
  const { shownCents = outstandingCentsOf(ticket.money) } = command;
  if (shownCents !== outstandingCentsOf(ticket.money)) return outOfOrder(COD_BALANCE_CHANGED_MESSAGE);
  return tenderRefusal(ticket, command.method);
}

/**
 * Both till tenders pass. Putting the order on account is always refused, with a text that depends
 * on whether it already stands there.
 */
function tenderRefusal({ money }: Ticket, method: string): TicketBlock | null {
  if (method === 'cash' || method === 'mobile_money') return null;
  if (method !== 'on_account') return outOfOrder('That payment method is not available on this ticket.');
  return isOnAccountMoney(money)
    ? outOfOrder("This order is already on the customer's account. Record a payment only when money is taken.")
    : outOfOrder(COD_ON_ACCOUNT_NOT_AVAILABLE_MESSAGE);
}
