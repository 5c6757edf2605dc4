/*
 * Carries out one command on one order's ticket. The ticket is read, the command is checked
 * against it, the one writer for that kind of command runs, and the ticket is read again, so the
 * caller gets the outcome together with the state that followed. Stage moves share one path, while
 * taking money and supplying short have their own. An order that is gone, a command that isn't
 * allowed and an unpaid door payment come back as rejections; other errors reach the caller.
 */
import { nowIso } from '@/lib/dates/time';
import type { FulfillmentStage } from '@/lib/orders/fulfillment-stages';
import { type SupplyLine, suppliesAnything } from '@/lib/orders/short-pick';
import { commandAllowed, outOfOrder } from '@/lib/orders/tickets/actions';
import { outstandingCentsOf } from '@/lib/orders/tickets/money';
import type {
  FulfilmentTicket,
  TicketCommand,
  TicketCommandResult,
  TicketEffect,
  TicketOutcome,
  TicketViewer,
} from '@/lib/orders/tickets/types';
import type { StockSourceType } from '@/lib/sales/delivery-source';
import { saleNeedsCashMethodSwitch } from '@/lib/sales/payment-methods';
import { DeliverySaleStockShortError } from '@/lib/sales/stock-shortfall';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { applyServerCashSettlementLocally, loadSaleToSettle } from '@/services/sales/collect';
import { findDeliverySaleStockShortfalls } from '@/services/sales/delivery-stock';
import { settleSaleWithCash } from '@/services/sales/online-payments';
import { runningVisitId } from '@/stores/cart';
import { collectCodPayment } from '../payment';
import { commitShortPick } from '../short-pick';
import {
  atRunningVisit,
  CodDeliveryBlockedError,
  changeOrderStage,
  codRefusalFromServer,
  type SaleTransitionResult,
} from '../stages';
import { loadFulfilmentTicket } from './load';

export interface TicketRequest {
  /**
   * The sale's id: a ticket has none of its own.
   */
  ticketId: string;
  storeId: string;
  command: TicketCommand;
  viewer: TicketViewer;
  /** The field visit on which the goods are handed over. By default the one that is running at the customer's. */
  fulfillmentVisitId?: string;
  /** Where the goods leave from, with the visit, in place of what the sale says. */
  stockLocationId?: string;
  /**
   * This and the location count only along with fulfillmentVisitId; without a visit both are
   * ignored.
   */
  stockSourceType?: StockSourceType;
}

/** Moves a ticket on, as it stands now. A refusal is a result; a failure is thrown. */
export async function applyTicketCommand(request: TicketRequest): Promise<TicketCommandResult> {
  const load = () => loadFulfilmentTicket({ ...request, saleId: request.ticketId });
  const ticket = await load();
  if (!ticket) return { status: 'rejected', ticket, reason: outOfOrder('This order is no longer open.') };
  const reason = commandAllowed(ticket, request.command);
  if (reason) return { status: 'rejected', ticket, reason };
  // The catch covers the write alone, so a read that fails before or after it is thrown as it is.
  const outcome = await carryOut(ticket, request).catch(asCodRefusal);
  // Read again after a no-op or a late refusal too. It is null once the order is cancelled, as
  // when a marketplace order supplies nothing.
  return { ...outcome, ticket: await load() };
}

/**
 * There is no default case: under strict null checks a new command type won't compile until it is
 * given a case here.
 */
function carryOut(ticket: FulfilmentTicket, request: TicketRequest): Promise<TicketOutcome> {
  const { command } = request;
  switch (command.type) {
    case 'short_pick':
      return shortPick(ticket, command.lines, request);
    case 'confirm_goods':
      return advance(ticket, 'packed', request);
    case 'send_out':
      return advance(ticket, 'shipped', request);
    case 'settle':
      // Whatever isn't mobile_money is booked as cash, so commandAllowed must have turned down the
      // other methods, such as card, before this point.
      return settle(ticket, command.method === 'mobile_money' ? 'mobile_money' : 'cash', request.viewer);
    case 'complete':
      return advance(ticket, 'delivered', request);
  }
}

/** The writer and the server may know of a debt that the ticket didn't. */
function asCodRefusal(error: unknown): TicketOutcome {
  // The device's own writer throws its class, while a refusal by the server has to be recognised
  // from its error. What is neither is thrown on unchanged.
  const unpaid = error instanceof CodDeliveryBlockedError ? error : codRefusalFromServer(error);
  if (!unpaid) throw error;
  return { status: 'rejected', reason: { reason: 'cod_unpaid', message: unpaid.message } };
}

const applied = (...effects: TicketEffect[]): TicketOutcome => ({ status: 'applied', effects });

/**
 * A visit named in the request brings its stock place from the request as well, even where that is
 * undefined; the two sources are never mixed.
 */
const handoverOf = async (request: TicketRequest, step: Parameters<typeof atRunningVisit>[0]) => {
  const { fulfillmentVisitId, stockLocationId: locationId, stockSourceType: sourceType } = request;
  return fulfillmentVisitId ? { fulfillmentVisitId, stock: { locationId, sourceType } } : atRunningVisit(step);
};

const shouldNotifyPickupReadyOnPacked = ({ authority, handover }: FulfilmentTicket): boolean =>
  authority.kind === 'marketplace' && handover.kind === 'pickup';

async function advance(
  ticket: FulfilmentTicket,
  stage: FulfillmentStage,
  request: TicketRequest,
): Promise<TicketOutcome> {
  // Built once, so that the visit and stock place are looked up for the very stage that is then
  // written.
  const step = { saleId: ticket.id, storeId: ticket.storeId, stage };
  const result = await changeOrderStage({
    ...step,
    actorId: request.viewer.userId,
    isPos: ticket.authority.kind === 'local',
    guard: { kind: 'advance_only' },
    ...(await handoverOf(request, step)),
    ...(stage === 'delivered' && { deliveredAt: nowIso() }),
    ...(stage === 'packed' && shouldNotifyPickupReadyOnPacked(ticket) && { notifyPickupReady: true }),
  });
  // Asked before `applied`, because stock can be captured while the stage stays put. That gives
  // stock_captured with stage_unchanged; with neither of the two the outcome is a noop.
  if (result.stockCaptured) return applied({ kind: 'stock_captured' }, ...stageEffect(ticket.stage, result));
  return result.applied ? applied(...stageEffect(ticket.stage, result)) : { status: 'noop' };
}

/**
 * `from` is the stage the ticket was read with before the write, `to` the one the writer reports.
 */
function stageEffect(from: FulfillmentStage, result: SaleTransitionResult): TicketEffect[] {
  if (!result.applied) return [{ kind: 'stage_unchanged', stage: result.stage }];
  const advanced = { kind: 'stage_advanced', from, to: result.to } as const;
  return result.enqueued ? [advanced, { kind: 'queued_for_sync' }] : [advanced];
}

/**
 * Tries the routes in a fixed order: a marketplace order, then a sale on the customer's account,
 * then a till sale whose method must be switched to cash, and last a plain payment at the door.
 */
async function settle(
  ticket: FulfilmentTicket,
  tender: 'cash' | 'mobile_money',
  { userId: recordedBy }: TicketViewer,
): Promise<TicketOutcome> {
  const { id: saleId, storeId, customerId, paymentMethod } = ticket;
  // The whole outstanding amount is taken, as read just before: 2000 for an order of 4000 of which
  // half was supplied.
  const cents = outstandingCentsOf(ticket.money);
  if (ticket.authority.kind === 'marketplace') {
    await collectCodPayment({ saleId, storeId, tender, isPos: false });
    return applied({ kind: 'payment_recorded', cents });
  }
  // A sale without a customer has no account to stand on, so the lookup is skipped for it.
  if (customerId && (await loadSaleToSettle(saleId))?.standsOnAccount) {
    await recordCustomerPaymentWithAllocations({
      customerId,
      storeId,
      recordedBy,
      amountCents: cents,
      type: tender === 'cash' ? 'payment' : tender,
      notes: `${tender === 'cash' ? 'Payment' : 'MoMo'} recorded from Orders`,
      visitId: runningVisitId(customerId),
      // Put on older debts, the money would leave this ticket asking for it again.
      allocationLines: [{ saleId, amountCents: cents }],
    });
    return applied({ kind: 'credit_payment_recorded', cents });
  }
  if (tender === 'cash' && saleNeedsCashMethodSwitch(paymentMethod)) {
    // The server has to call the card or wallet charge off, or the order could be paid twice.
    const answer = await settleSaleWithCash(saleId, storeId, null, null, null, runningVisitId(customerId));
    // Thrown before the device is touched, so a settlement the server turned down leaves no trace
    // here.
    if (!answer.success) throw new Error(answer.message || 'Could not record cash on this sale.');
    await applyServerCashSettlementLocally(saleId);
  } else {
    await collectCodPayment({
      saleId,
      storeId,
      tender,
      isPos: true,
      expectedOwedCents: cents,
      actorId: recordedBy,
    });
  }
  return applied({ kind: 'payment_recorded', cents });
}

/** Cancelling a till order takes a PIN and says where its money goes: supplying nothing must be no way around that. */
const NEEDS_CANCEL: TicketOutcome = {
  status: 'rejected',
  reason: { reason: 'needs_undo', message: 'Nothing of this order can be supplied, so it has to be cancelled.' },
};

async function shortPick(
  ticket: FulfilmentTicket,
  lines: readonly SupplyLine[],
  request: TicketRequest,
): Promise<TicketOutcome> {
  const order = { saleId: ticket.id, storeId: ticket.storeId };
  const marketplace = ticket.authority.kind === 'marketplace';
  // A line left out isn't taken for zero: with two lines on the ticket and only one answered, with
  // 0, the pick goes on.
  const isAllSaid = ticket.lines.every(({ id }) => lines.some(({ itemId }) => itemId === id));
  // A marketplace order passes even with nothing supplied, and is cancelled by the short pick
  // itself.
  if (!marketplace && isAllSaid && !suppliesAnything(lines)) return NEEDS_CANCEL;

  // A decision stands for good, so it must not promise goods that aren't there.
  const supply = { ...order, supplyLines: lines };
  // Looked up as for packing, so the check below uses the place that confirm_goods would take the
  // goods from.
  const place = await handoverOf(request, { ...supply, stage: 'packed' });
  const stock = await findDeliverySaleStockShortfalls({ ...supply, ...place.stock });
  if (stock.sourceType && stock.shortfalls.length > 0)
    throw new DeliverySaleStockShortError(stock.shortfalls, stock.sourceType);
  const { quote } = await commitShortPick({ ...order, lines, marketplace, online: request.viewer.online });
  // With one of two units of 2000 supplied, an order paid in cash has 2000 to refund, while one to
  // be paid at the door has no refund and 2000 still due.
  const { anythingShips, prepaid, refundCents, remainingDueCents } = quote;
  return applied({ kind: 'short_picked', anythingShips, prepaid, refundCents, remainingDueCents });
}
