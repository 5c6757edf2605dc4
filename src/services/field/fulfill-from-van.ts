import { isAtOrPast } from '@/lib/orders/fulfillment-stages';
import { commandAllowed } from '@/lib/orders/tickets/actions';
import type { FulfilmentTicket, TicketCommand, TicketViewer } from '@/lib/orders/tickets/types';
import { deliverySaleStockShortMessage } from '@/lib/sales/stock-shortfall';
import { applyTicketCommand, loadFulfilmentTicket } from '@/services/orders/tickets';
import { findDeliverySaleStockShortfalls } from '@/services/sales/delivery-stock';

export interface VanHandover {
  saleId: string;
  storeId: string;
  visitId: string;
  bagLocationId: string;
  /** The rep, with their own rights. */
  viewer: TicketViewer;
}

export type VanHandoverResult =
  | { ok: true }
  /** Of an order that `isShort` less can be supplied. */
  | { ok: false; message: string; codOverride?: { allowed: false; owedCents: number }; isShort?: boolean };

const NOTHING_SHORT = { shortfalls: [], sourceType: null };

/** Hands a booked order over from the van: packed from its stock, unless it was packed before, and then delivered. */
export async function fulfillTicketFromFieldBag(handover: VanHandover): Promise<VanHandoverResult> {
  const { saleId, storeId, visitId, bagLocationId, viewer } = handover;
  const run = (command: TicketCommand) =>
    applyTicketCommand({
      ...{ ticketId: saleId, storeId, viewer, command, fulfillmentVisitId: visitId },
      ...{ stockLocationId: bagLocationId, stockSourceType: 'agent_bag' },
    });

  const ticket = await loadFulfilmentTicket({ storeId, saleId, viewer });
  const isPacked = ticket && isAtOrPast(ticket.stage, 'packed') && ticket.goods.kind !== 'deferred';
  // Before anybody pays for goods that aren't there.
  const { shortfalls, sourceType } = isPacked
    ? NOTHING_SHORT
    : await findDeliverySaleStockShortfalls({ saleId, storeId, locationId: bagLocationId, sourceType: 'agent_bag' });
  if (shortfalls.length > 0) {
    const isShort = ticket?.actions.some(({ command }) => command.type === 'short_pick');
    return { ok: false, message: deliverySaleStockShortMessage(shortfalls, sourceType), isShort };
  }
  // And before packing, or goods that stay in the van would leave its books.
  const unpaid = ticket?.codDelivery && commandAllowed(ticket, { type: 'complete' });
  if (unpaid?.reason === 'cod_unpaid') return notPaid(unpaid.message, ticket);
  if (!isPacked) {
    const packed = await run({ type: 'confirm_goods' });
    if (packed.status === 'rejected')
      return { ok: false, message: packed.reason.message || 'Could not pack this ticket from Van Inventory.' };
  }
  const delivered = await run({ type: 'complete' });
  if (delivered.status !== 'rejected') return { ok: true };
  const { reason, message } = delivered.reason;
  // The writer may know of a debt that the ticket didn't.
  if (reason === 'cod_unpaid') return notPaid(message, delivered.ticket);
  return { ok: false, message: message || 'Packed, but could not mark delivered.' };
}

const notPaid = (message: string, ticket: FulfilmentTicket | null): VanHandoverResult => ({
  ok: false,
  message,
  ...(ticket?.codDelivery && { codOverride: { allowed: false, owedCents: ticket.codDelivery.owedCents } }),
});
