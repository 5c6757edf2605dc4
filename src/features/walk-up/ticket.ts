/*
 * Models a ticket and the rules by which it moves from waiting to closed. The phase is derived
 * from the fulfilment status and the lines whenever it is needed, never stored, so it cannot drift
 * from them. Picking and payment are independent and may come in either order; canCloseSale brings
 * them together, and closeSale acts on its verdict. Once the status is "delivered", the actions
 * leave the ticket as it is.
 */
import { lineTotalCents } from '@/lib/money/line-total';

// One customer at the walk-up counter. An action gives a changed copy, or the same ticket when nothing applies.

export type CounterStatus = 'placed' | 'processing' | 'packing' | 'packed' | 'shipped' | 'delivered';
export type CounterPhase = 'waiting' | 'serving' | 'ready' | 'closed';
export type CounterTender = 'marketplace' | 'momo' | 'cash';
export type TicketSource = 'live' | 'demo';

export interface WalkUpLine {
  id: string;
  name: string;
  qty: number;
  uom: string;
  unitCents: number;
  /** In hand. */
  ready: boolean;
}

export interface WalkUpTicket {
  id: string;
  number: string;
  customer: string;
  phone: string;
  channel: 'walk_in' | 'marketplace_pickup';
  /** As of the moment at which the ticket was made. */
  placedAgo: string;
  note?: string;
  lines: WalkUpLine[];
  fulfillmentStatus: CounterStatus;
  paymentStatus: 'paid' | 'unpaid';
  paymentMethod: CounterTender | null;
  source?: TicketSource;
}

export const NO_PHONE = '—';

export const lineAmountCents = (line: WalkUpLine, currencyCode: string): number =>
  lineTotalCents(line.unitCents, line.qty, currencyCode);

/**
 * Adds up amounts already worked out per line, so any rounding in lineTotalCents happens before
 * the sum, and the total matches the line amounts on show.
 */
export const ticketTotalCents = ({ lines }: WalkUpTicket, currencyCode: string): number =>
  lines.reduce((sum, line) => sum + lineAmountCents(line, currencyCode), 0);

export const readyLineCount = ({ lines }: WalkUpTicket): number => lines.filter(({ ready }) => ready).length;

/**
 * The length check matters because `every` is true for an empty list; without it a ticket with no
 * lines would count as picked.
 */
export const allLinesReady = ({ lines }: Pick<WalkUpTicket, 'lines'>): boolean =>
  lines.length > 0 && lines.every(({ ready }) => ready);

export const isClosed = (ticket: WalkUpTicket): boolean => ticket.fulfillmentStatus === 'delivered';

/**
 * Closed is tested first, since a delivered ticket usually has all its lines in hand too and would
 * otherwise read as ready. A "packed" status is enough for ready, even where a line is not marked.
 */
export function deriveCounterPhase(ticket: WalkUpTicket): CounterPhase {
  if (isClosed(ticket)) return 'closed';
  if (ticket.fulfillmentStatus === 'packed' || allLinesReady(ticket)) return 'ready';
  return ticket.fulfillmentStatus === 'placed' ? 'waiting' : 'serving';
}

export const startServing = (ticket: WalkUpTicket): WalkUpTicket =>
  ticket.fulfillmentStatus === 'placed' ? { ...ticket, fulfillmentStatus: 'processing' } : ticket;

/**
 * The first tap on a "placed" ticket also starts serving it. In demo-3 the eggs are in hand:
 * tapping spaghetti leaves it "processing", tapping garden eggs then makes it "packed", and
 * untapping either takes it back to "processing". Statuses such as "packing" stay until all lines
 * are in hand.
 */
export function toggleLineReady(ticket: WalkUpTicket, lineId: string): WalkUpTicket {
  if (isClosed(ticket)) return ticket;
  const lines = ticket.lines.map((line) => (line.id === lineId ? { ...line, ready: !line.ready } : line));
  const { fulfillmentStatus: status } = startServing(ticket);
  const unfinished = status === 'packed' ? 'processing' : status;
  return { ...ticket, lines, fulfillmentStatus: allLinesReady({ lines }) ? 'packed' : unfinished };
}

export function markAllInHand(ticket: WalkUpTicket): WalkUpTicket {
  if (isClosed(ticket)) return ticket;
  return { ...ticket, lines: ticket.lines.map((line) => ({ ...line, ready: true })), fulfillmentStatus: 'packed' };
}

export const recordTender = (ticket: WalkUpTicket, method: CounterTender): WalkUpTicket =>
  isClosed(ticket) ? ticket : { ...ticket, paymentStatus: 'paid', paymentMethod: method };

/**
 * The order of the checks decides which reason the operator reads: a ticket neither picked nor
 * paid is told about the lines first.
 */
export function canCloseSale(ticket: WalkUpTicket): { ok: true } | { ok: false; reason: string } {
  if (isClosed(ticket)) return { ok: false, reason: 'This sale is already closed.' };
  if (deriveCounterPhase(ticket) !== 'ready') return { ok: false, reason: 'Confirm every line is in hand first.' };
  return ticket.paymentStatus === 'paid' ? { ok: true } : { ok: false, reason: 'Take payment before closing.' };
}

/**
 * Gives null on refusal, unlike the other actions. markAllInHand comes first because it sets
 * "packed", which "delivered" must then overwrite; it also marks lines that a "packed" ticket
 * still had open.
 */
export const closeSale = (ticket: WalkUpTicket): WalkUpTicket | null =>
  canCloseSale(ticket).ok ? { ...markAllInHand(ticket), fulfillmentStatus: 'delivered' } : null;
