import { trimmedText } from '@/lib/values/words';
import type { FulfillmentStage } from '../fulfillment-stages';

export const firstRouteParam = (value: string | readonly string[] | null | undefined): string | null =>
  trimmedText(typeof value === 'string' ? value : value?.[0]);

/**
 * The tab keeps its address: only the moment of the press makes a second link to one order news. One that is `short` opens
 * at what can be supplied of it.
 */
export const ticketsHref = (saleId?: string | null, openedAt?: number, short = false): string => {
  if (!saleId) return '/(tabs)/serve';
  const moment = openedAt ? `&openedAt=${openedAt}` : '';
  return `/(tabs)/serve?saleId=${encodeURIComponent(saleId)}${moment}${short ? '&short=1' : ''}`;
};

export const canOpenAsTicket = (stage: FulfillmentStage): boolean => stage !== 'delivered';

/**
 * Null for a sale that a link names, or that was in hand, and that the queue hasn't: another ticket in its place could be
 * served by mistake.
 */
export function pickSelectedTicketId(queue: {
  focusSaleId?: string | null;
  ticketIds: readonly string[];
  currentId?: string | null;
}): string | null {
  const { focusSaleId, ticketIds, currentId } = queue;
  if (focusSaleId) return ticketIds.includes(focusSaleId) ? focusSaleId : null;
  if (currentId) return ticketIds.includes(currentId) ? currentId : null;
  return ticketIds[0] ?? null;
}

const TICKET_QUEUE_PICKER_ENTER_AT = 6;
const TICKET_QUEUE_CAROUSEL_RETURN_AT = 4;

/** The gap keeps the queue from changing its form with every ticket that comes or goes. */
export const nextTicketQueueUsesPicker = (ticketCount: number, usingPicker: boolean): boolean =>
  ticketCount >= TICKET_QUEUE_PICKER_ENTER_AT || (usingPicker && ticketCount > TICKET_QUEUE_CAROUSEL_RETURN_AT);

export const ticketQueuePosition = (ticketIds: readonly string[], selectedId?: string | null) => ({
  index: ticketIds.indexOf(selectedId ?? '') + 1,
  total: ticketIds.length,
});
