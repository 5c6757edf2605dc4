import { useEffect, useState } from 'react';
import { useLocalData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import type { SupplyDraft } from '@/components/orders/OrderLines';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { askPerson } from '@/components/payments/ask-person';
import { isPaidAtTheDoor } from '@/lib/orders/fulfillment-stages';
import { toggled } from '@/lib/orders/report/filters';
import { outstandingCentsOf } from '@/lib/orders/tickets/money';
import type { FulfilmentTicket, TicketCommand } from '@/lib/orders/tickets/types';
import { noteDeliveryFeeTaken } from '@/services/orders/delivery';
import { mayTakeMoney } from '@/services/sales/online-payments/under-way';
import { takesMobileMoney } from '@/services/settings/pos-payment-policy';
import { mayUndoOrder } from '../may-undo';
import type { ServeQueue } from './use-serve-queue';
import { effectText, failureText } from './wording';

const SERVE_ACTION_ERROR_DISMISS_MS = 5000;

/** What somebody has entered on a ticket and not yet recorded. */
interface Entries {
  ticks: readonly string[];
  isSupplying: boolean;
  supply: Readonly<Record<string, SupplyDraft>>;
  tender: 'cash' | 'mobile_money';
  feeTaken?: boolean;
}

const NO_ENTRIES: Entries = { ticks: [], isSupplying: false, supply: {}, tender: 'cash' };

/**
 * Runs the commands of the tickets, one at a time, and tells what came of each. Each ticket keeps its own entries. One that
 * was found `short` is asked first what can be supplied of it.
 */
export function useServing(
  queue: ServeQueue,
  viewer: OrdersViewer,
  short: { saleId: string | null; link: string } | null,
) {
  const [, run, running] = useOneAtATime();
  const momo = useLocalData(viewer.storeId, ['store_settings'], () => takesMobileMoney(viewer.storeId));
  const [entriesById, setEntriesById] = useState<Readonly<Record<string, Entries>>>({});
  const [failure, setFailure] = useState<{ ticketId: string; message: string } | null>(null);
  const [dialog, setDialog] = useState<{
    kind: 'undo' | 'refund' | 'wallet' | 'cheque';
    ticket: FulfilmentTicket;
  } | null>(null);

  const enterOn = (ticketId: string, change: Partial<Entries>) =>
    setEntriesById((all) => ({ ...all, [ticketId]: { ...(all[ticketId] ?? NO_ENTRIES), ...change } }));

  const [askedUnder, setAskedUnder] = useState<string | null>(null);
  const shortTicket = queue.tickets.find(({ id }) => id === short?.saleId);
  if (short && short.link !== askedUnder && shortTicket?.actions.some(({ command }) => command.type === 'short_pick')) {
    setAskedUnder(short.link);
    enterOn(shortTicket.id, { isSupplying: true });
  }

  useEffect(() => {
    if (!failure) return;
    const timer = setTimeout(() => setFailure(null), SERVE_ACTION_ERROR_DISMISS_MS);
    return () => clearTimeout(timer);
  }, [failure]);

  function on(ticket: FulfilmentTicket) {
    const entries = entriesById[ticket.id] ?? NO_ENTRIES;
    const { tender } = entries;
    const isFeeInCash = tender === 'cash' && isPaidAtTheDoor(ticket.fulfillmentStatus, ticket.paymentMethod);
    const { feeTaken = isFeeInCash } = entries;
    // The customer's phone is asked for the goods alone.
    const isPrompted = tender === 'mobile_money' && ticket.money.kind === 'owing' && ticket.money.origin === 'pos';
    const { deliveryFeeCents } = ticket.charges;
    const isFeeTaken = deliveryFeeCents > 0 && feeTaken && !isPrompted;
    const toTake = [outstandingCentsOf(ticket.money), ...(isFeeTaken ? [deliveryFeeCents] : [])];
    const enter = (change: Partial<Entries>) => enterOn(ticket.id, change);
    const { totalCents, shortSupplyCents: unpaidShortSupplyCents } = ticket.charges;
    const cents = { totalCents, unpaidShortSupplyCents, owedCents: outstandingCentsOf(ticket.money) };
    const canUndo = mayUndoOrder({ ...ticket, createdAt: ticket.placedAt, ...cents }, viewer);
    const fail = (message: string) => {
      setFailure({ ticketId: ticket.id, message });
      showWarningToast(message);
    };

    async function carryOut(command: TicketCommand) {
      const { id: saleId, storeId, customerId } = ticket;
      if (command.type === 'settle' && !(await mayTakeMoney({ storeId, saleId, customerId }, askPerson))) return;
      const result = await queue.run(ticket.id, command);
      if (result.status === 'rejected') {
        if (result.reason.reason === 'needs_undo' && canUndo) setDialog({ kind: 'undo', ticket });
        return fail(result.reason.message);
      }
      setFailure(null);
      if (result.status === 'noop') return showInfoToast('Already done');
      if (command.type === 'settle' && isFeeTaken) await noteDeliveryFeeTaken(saleId);
      if (command.type === 'short_pick') enter({ isSupplying: false, supply: {} });
      if (command.type === 'confirm_goods') enter({ ticks: [] });
      if (command.type === 'complete') showSuccessToast(`Ticket ${ticket.code} completed`);
      for (const text of result.effects.map((effect) => effectText(effect, viewer.money)))
        if (text) showSuccessToast(text);
    }

    return {
      ...entries,
      ticket,
      canUndo,
      isPrompted,
      isFeeTaken,
      /** What the person takes for the order, and beside it for its delivery. */
      toTakeText: toTake.map(viewer.money).join(' + '),
      running,
      money: viewer.money,
      currencyCode: viewer.currencyCode,
      timezone: viewer.timezone,
      isOnline: queue.viewer.online,
      takesMomo: momo.data === true,
      error: failure?.ticketId === ticket.id ? failure.message : null,
      enter,
      toggleLine: (lineId: string) => enter({ ticks: toggled(entries.ticks, lineId) }),
      open: (kind: NonNullable<typeof dialog>['kind']) => setDialog({ kind, ticket }),
      actionOf: (type: TicketCommand['type']) => ticket.actions.find(({ command }) => command.type === type),
      run: (command: TicketCommand) =>
        run(() => carryOut(command).catch((error) => fail(failureText(error))), command.type),
    };
  }

  function closeDialog() {
    const id = dialog?.ticket.id;
    if (id && dialog.kind !== 'wallet' && !queue.tickets.some((ticket) => ticket.id === id)) queue.letGo(id);
    setDialog(null);
  }
  /** The customer's phone has paid. Nothing else is left to do for what was delivered. */
  function closePaid() {
    if (dialog?.ticket.stage === 'delivered') queue.letGo(dialog.ticket.id);
    setDialog(null);
  }
  return { on, dialog, closeDialog, closePaid };
}

export type Serving = ReturnType<ReturnType<typeof useServing>['on']>;
