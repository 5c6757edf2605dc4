import { isAtOrPast } from '@/lib/orders/fulfillment-stages';
import { commandAllowed } from '@/lib/orders/tickets/actions';
import type { FulfilmentTicket, TicketCommand, TicketViewer } from '@/lib/orders/tickets/types';
import { applyTicketCommand, loadFulfilmentTicket } from '@/services/orders/tickets';

export interface VanHandover {
  saleId: string;
  storeId: string;
  visitId: string;
  bagLocationId: string;
  /** The rep, with their own rights. */
  viewer: TicketViewer;
}

export type VanHandoverResult =
  { ok: true } | { ok: false; message: string; codOverride?: { allowed: false; owedCents: number } };

/** Hands a booked order over from the van: packed from its stock, unless it was packed before, and then delivered. */
export async function fulfillTicketFromFieldBag(handover: VanHandover): Promise<VanHandoverResult> {
  const { saleId, storeId, visitId, bagLocationId, viewer } = handover;
  const run = (command: TicketCommand) =>
    applyTicketCommand({
      ...{ ticketId: saleId, storeId, viewer, command, fulfillmentVisitId: visitId },
      ...{ stockLocationId: bagLocationId, stockSourceType: 'agent_bag' },
    });

  const ticket = await loadFulfilmentTicket({ storeId, saleId, viewer });
  // First of all, or goods that stay in the van would leave its books.
  const unpaid = ticket?.codDelivery && commandAllowed(ticket, { type: 'complete' });
  if (unpaid?.reason === 'cod_unpaid') return notPaid(unpaid.message, ticket);
  const isPacked = ticket && isAtOrPast(ticket.stage, 'packed') && ticket.goods.kind !== 'deferred';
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
