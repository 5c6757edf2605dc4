import { useEffect, useState } from 'react';
import { useLocalData } from '@/components/data';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { parseStage } from '@/lib/orders/fulfillment-stages';
import { fulfilmentQueueIncludeUnassigned } from '@/lib/orders/list-scope';
import { maySeeOrder } from '@/lib/orders/queue/filters';
import { buildTicket } from '@/lib/orders/tickets/build';
import { outstandingCentsOf } from '@/lib/orders/tickets/money';
import { canOpenAsTicket, pickSelectedTicketId } from '@/lib/orders/tickets/queue';
import type { FulfilmentTicket, TicketCommand, TicketViewer } from '@/lib/orders/tickets/types';
import { isOfflineMutationBlocked } from '@/services/access/offline-policy';
import { ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { applyTicketCommand, loadQueueSources, loadTicketSource } from '@/services/orders/tickets';
import { salesService } from '@/services/sales/records';

/** Whoever has sent an order out packs the next. Who still has it in hand later than this has brought it to the door. */
const ON_ITS_WAY_MS = 10 * 60_000;

function useTicketViewer({ storeId, userId, canFulfil, canTakePayment, jobRole, loading }: OrdersViewer): TicketViewer {
  const { isOnline: online } = useNetworkStatus();
  const blocked = useLocalData(`${storeId}:${online}`, ORDER_QUEUE_TABLES, isOfflineMutationBlocked);
  const deviceWritable = blocked.data !== true;
  return { userId, canFulfil, canTakePayment, jobRole, online, deviceWritable, permissionsReady: !loading };
}

/** The sale that a link names stands in front when the queue hasn't it. */
async function loadSources(viewer: OrdersViewer, focusSaleId: string | null) {
  const { storeId, jobRole } = viewer;
  const onlyMine = !viewer.canViewAll;
  const includeUnassigned = fulfilmentQueueIncludeUnassigned(onlyMine, jobRole);
  const queue = await loadQueueSources({ storeId, viewer, onlyMine, includeUnassigned });
  if (!focusSaleId || queue.some(({ record }) => record.id === focusSaleId)) return queue;
  const named = await loadTicketSource(storeId, focusSaleId);
  const status = named?.record.fulfillmentStatus;
  const isOpen = named && status !== 'not_required' && canOpenAsTicket(parseStage(status));
  return isOpen && maySeeOrder(named.record, viewer) ? [named, ...queue] : queue;
}

/** The open tickets, and the one that is being served. Who looks decides the actions, not what is read. */
export function useServeQueue(orders: OrdersViewer, focusSaleId: string | null, link: string) {
  const { storeId, userId, canView, canViewAll, jobRole } = orders;
  const viewer = useTicketViewer(orders);
  const key = storeId && userId && canView ? JSON.stringify([storeId, userId, canViewAll, jobRole, focusSaleId]) : null;
  const reading = useLocalData(key, ORDER_QUEUE_TABLES, () => loadSources(orders, focusSaleId));

  // What a command answered stands in until the queue has been read again.
  const [answered, setAnswered] = useState<{ ticket: FulfilmentTicket; over: unknown } | null>(null);
  const fresh = answered?.over === reading.data ? answered?.ticket : null;

  // A link counts until a ticket has been shown or chosen under it.
  const [chosen, setChosen] = useState<{ ticket: FulfilmentTicket; under: string; isSentOut?: boolean } | null>(null);
  const tickets = (reading.data ?? []).map((source) => {
    const ticket = source.record.id === fresh?.id ? fresh : buildTicket(source, viewer);
    return chosen?.isSentOut && chosen.ticket.id === ticket.id ? { ...ticket, next: null } : ticket;
  });
  const [finishedId, setFinishedId] = useState<string | null>(null);
  const isAnswered = chosen?.under === link;
  const isThere = tickets.some(({ id }) => id === chosen?.ticket.id);
  const selectedId = pickSelectedTicketId({
    focusSaleId: isAnswered ? null : focusSaleId,
    ticketIds: tickets.map(({ id }) => id),
    // What this person has finished makes room for the next.
    currentId: isThere || chosen?.ticket.id !== finishedId ? chosen?.ticket.id : null,
  });
  const selected = tickets.find(({ id }) => id === selectedId) ?? null;
  // Noted, so that a new order at the top doesn't take the place of the one in hand.
  useEffect(() => {
    if (selected && (selected.id !== chosen?.ticket.id || !isAnswered)) setChosen({ ticket: selected, under: link });
  });
  useEffect(() => {
    if (!chosen?.isSentOut) return;
    const timer = setTimeout(() => setChosen({ ...chosen, isSentOut: false }), ON_ITS_WAY_MS);
    return () => clearTimeout(timer);
  }, [chosen]);

  async function run(ticketId: string, command: TicketCommand) {
    const result = await applyTicketCommand({ ticketId, storeId, command, viewer });
    const { ticket } = result;
    const isDone = command.type === 'complete' || !ticket || !(ticket.next || outstandingCentsOf(ticket.money));
    if (result.status === 'applied' && isDone) setFinishedId(ticketId);
    // Whoever takes the money hands the order over next. Money that comes by a sync leaves a packer's button as it is.
    const isSentOut = command.type === 'send_out';
    if (result.status === 'applied' && (isSentOut || command.type === 'settle'))
      setChosen((now) => now && (now.ticket.id === ticketId ? { ...now, isSentOut } : now));
    if (ticket) setAnswered({ ticket, over: reading.data });
    return result;
  }

  const isGone = reading.data !== undefined && isAnswered && !selected && chosen !== null;
  const goneId = isGone ? chosen.ticket.id : null;
  const sale = useLocalData(goneId, ORDER_QUEUE_TABLES, () => salesService.getSaleDetail(storeId, goneId ?? ''));
  return {
    reading,
    tickets,
    selected,
    /** The ticket in hand, once somebody else has taken it out of the queue. */
    gone: isGone && sale.status !== 'loading' ? { ticket: chosen.ticket, sale: sale.data ?? null } : null,
    focusMissed: Boolean(reading.data && focusSaleId && !isAnswered && !selected),
    viewer,
    select: (id: string) => {
      const ticket = tickets.find((one) => one.id === id);
      if (ticket) setChosen({ ticket, under: link });
    },
    /** This person has called it off. */
    letGo: setFinishedId,
    run,
  };
}

export type ServeQueue = ReturnType<typeof useServeQueue>;
