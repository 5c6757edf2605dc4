/*
 * Holds the state of the counter and the operations its panes call. On mount it shows demo tickets
 * and loads the outlet's queue over them; later taps go through `change`, which applies a pure
 * action from the ticket module to one ticket. Closing a sale arms a short timer that moves the
 * selection to another open ticket, and a choice or reload disarms it.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { showErrorToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { createSingleTimer } from '@/lib/async/single-timer';
import { messageOr } from '@/lib/values/error-message';
import { getOutstandingSalePaymentCents } from '@/services/sales/collect';
import { demoQueue, loadWalkUpTickets, type TicketQueue } from './load-tickets';
import { canCloseSale, closeSale, isClosed, recordTender, type WalkUpTicket } from './ticket';

/** Long enough to see that the sale has closed. */
const NEXT_TICKET_MS = 700;

/**
 * A failed load is logged, announced and answered with demo tickets, not rethrown, so reload goes
 * on to replace the queue and clear its loading flag.
 */
function readQueue(storeId: string | null): Promise<TicketQueue> {
  if (!storeId) return Promise.resolve(demoQueue());
  return loadWalkUpTickets(storeId).catch((error) => {
    console.warn('[WalkUpSale] Failed to load this store’s queue', error);
    showWarningToast('Could not load this store’s orders. Showing demo tickets.');
    return demoQueue();
  });
}

/** The counter of one outlet. It changes only its own copy of the tickets; a wallet prompt alone moves real money. */
export function useCounter(storeId: string | null) {
  const [queue, setQueue] = useState(demoQueue);
  const [isLoading, setIsLoading] = useState(true);
  const [selectedId, setSelectedId] = useState<string>();
  /** What each open wallet prompt asks for, by ticket. */
  const [prompts, setPrompts] = useState<Readonly<Record<string, number | undefined>>>({});
  // Passing the factory itself lets React call it for the initial state only, so the same timer
  // lasts through later renders.
  const [nextTicket] = useState(createSingleTimer);
  const { tickets, source } = queue;

  // Disarming first keeps a jump still pending from a closed sale from overriding what the
  // operator has just picked.
  function select(id: string | undefined): void {
    nextTicket.disarm();
    setSelectedId(id);
  }

  async function reload(): Promise<void> {
    setIsLoading(true);
    const loaded = await readQueue(storeId);
    setQueue(loaded);
    // If every ticket is closed this selects undefined, and `selected` below falls back to the
    // first ticket.
    select(loaded.tickets.find((ticket) => !isClosed(ticket))?.id);
    setIsLoading(false);
  }

  // The effect event keeps reload, which is new on each render, out of the effect's dependencies;
  // listed there, it would load the queue again after every render.
  const open = useEffectEvent(reload);
  useEffect(() => {
    void open();
    return () => nextTicket.disarm();
  }, [nextTicket]);

  function change(id: string, action: (ticket: WalkUpTicket) => WalkUpTicket): void {
    // Works on the latest queue, not on the one this render saw, so two quick actions build on
    // each other.
    setQueue((now) => ({ ...now, tickets: now.tickets.map((ticket) => (ticket.id === id ? action(ticket) : ticket)) }));
  }

  // Leaving out the amount stores undefined for the ticket, which is how a prompt is closed.
  const setPrompt = (id: string, owedCents?: number) => setPrompts((open) => ({ ...open, [id]: owedCents }));

  /** The lines know nothing of a coupon, a delivery fee or a part payment, so the amount is the sale's own. */
  function openPrompt({ id }: WalkUpTicket): void {
    if (!storeId || source !== 'live') {
      showWarningToast('MoMo needs a live ticket and internet. Cash still works for this demo queue.');
      return;
    }
    // The prompt opens only once the amount is known and above zero; a failed read shows an error
    // and opens nothing.
    getOutstandingSalePaymentCents(id).then(
      (owedCents) => (owedCents > 0 ? setPrompt(id, owedCents) : showWarningToast('Nothing is owed on this sale.')),
      (error) => showErrorToast(messageOr(error, 'Could not read what this sale owes.')),
    );
  }

  function close(ticket: WalkUpTicket): void {
    const verdict = canCloseSale(ticket);
    if (!verdict.ok) {
      showWarningToast(verdict.reason);
      return;
    }
    // The verdict came from the ticket passed in, so closeSale checks the current one again and
    // leaves it unchanged if it can no longer close.
    change(ticket.id, (now) => closeSale(now) ?? now);
    showSuccessToast('Sale closed · delivered');
    // `tickets` is still this render's list, in which the sale just closed looks open, hence the
    // test on its id. With no other open ticket the selection stays put.
    const next = tickets.find((other) => other.id !== ticket.id && !isClosed(other));
    if (next) nextTicket.arm(NEXT_TICKET_MS, () => setSelectedId(next.id));
  }

  return {
    storeId,
    tickets,
    source,
    isLoading,
    prompts,
    selected: tickets.find(({ id }) => id === selectedId) ?? tickets[0],
    select,
    reload,
    change,
    close,
    openPrompt,
    closePrompt: ({ id }: WalkUpTicket) => setPrompt(id),
    takeCash({ id }: WalkUpTicket) {
      change(id, (ticket) => recordTender(ticket, 'cash'));
      showSuccessToast('Cash recorded');
    },
    // Records the payment on the ticket and closes its prompt; it sends no payment request itself.
    takeMomo({ id }: WalkUpTicket) {
      change(id, (ticket) => recordTender(ticket, 'momo'));
      setPrompt(id);
      showSuccessToast('MoMo paid — held in escrow');
    },
  };
}

export type Counter = ReturnType<typeof useCounter>;
