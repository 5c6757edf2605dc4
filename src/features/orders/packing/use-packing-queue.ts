/*
 * Supplies the packing screens with their parcels and with the two writes a packer can make:
 * saving a short pick and completing a page. Filters, ticks and drafts live in the packing store,
 * the orders come from a local read keyed by store, user and filters. Both writes first ask about
 * what will be short and stop if the answer is no, then run through one shared `run` with a key
 * that tells the buttons which of them is busy. Failures end as a warning toast.
 */
import { useEffect } from 'react';
import { useLocalData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { askToSupply } from '@/components/orders/ask-to-supply';
import { type OrdersViewer, useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { toStoreFilterInstants } from '@/lib/dates/date-range';
import {
  buildPackingPages,
  findNextIncompletePageId,
  getEligiblePackingOrders,
  isMarketplacePackingOrder,
  orderHasFulfillmentDecision,
  type PackingPage,
} from '@/lib/orders/packing/pages';
import { maySeeOrder } from '@/lib/orders/queue/filters';
import type { OrderReportRecord } from '@/lib/orders/report/row';
import {
  buildFullSupplyLines,
  cancelsOrder,
  orderedQuantityOf,
  type SupplyLine,
  shortPickMoneyText,
} from '@/lib/orders/short-pick';
import { unsuppliedMoneyText } from '@/lib/orders/tickets/money';
import { messageOr } from '@/lib/values/error-message';
import { closeFinishedBatches, type Packing, packOrders, shortPickOrder } from '@/services/orders/packing';
import { daysOfPeriod, ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { orderReportsService } from '@/services/orders/report';
import { readUnsuppliedMoney } from '@/services/orders/tickets';
import {
  DEFAULT_PACKING_FILTERS,
  forgetPage,
  type PackingFilters,
  setPackingFilters,
  usePackingStore,
} from './packing-store';

/**
 * Turns the stored filters into a report query. The institution becomes a list of one or none, the
 * period becomes instants in the store's timezone, and `statuses` passes through in the rest
 * spread.
 */
async function loadPackingQueue(viewer: OrdersViewer, { period, institutionName, ...filters }: PackingFilters) {
  const { storeId, timezone } = viewer;
  const { startDate, endDate } = daysOfPeriod(period, timezone);
  const snapshot = await orderReportsService.getSnapshot({
    storeId,
    ...filters,
    institutionNames: institutionName ? [institutionName] : [],
    ...toStoreFilterInstants(startDate, endDate, timezone),
    unbounded: period === 'all',
    deliveriesOnly: true,
  });
  // Orders the viewer may not see are dropped before the pages are built, so they do not count in
  // a page's totals either.
  return { ...snapshot, pages: buildPackingPages(snapshot.orders.filter((order) => maySeeOrder(order, viewer))) };
}

export function usePackingQueue() {
  const viewer = useOrdersViewer();
  const { storeId, userId, money } = viewer;
  const { isOnline: online } = useNetworkStatus();
  // The fallback must be the shared constant: a new object made inside the selector would look
  // like a change of state each time it ran.
  const filters = usePackingStore((state) => state.filtersByOutlet[storeId] ?? DEFAULT_PACKING_FILTERS);
  const checklist = usePackingStore((state) => state.checklist);
  const [, run, running] = useOneAtATime();

  // Filters and the rights that shape the result are part of the key, so a change in one of them
  // gives another key.
  const key =
    storeId && viewer.canView ? JSON.stringify([storeId, userId, viewer.canViewAll, viewer.timezone, filters]) : null;
  const reading = useLocalData(key, ORDER_QUEUE_TABLES, () => loadPackingQueue(viewer, filters));
  const { error } = reading;
  // Runs when the error changes, so later renders with the same error do not repeat the toast.
  useEffect(() => {
    if (!error) return;
    console.error('[usePackingQueue] Failed to load packing snapshot', error);
    showWarningToast('Could not load packing lists. Pull to refresh.');
  }, [error]);
  const pages = reading.data?.pages ?? [];
  /** Whoever was given an order packs it, whoever sold it. */
  const mayPack = (order: OrderReportRecord) => viewer.canFulfil || order.assigneeId === userId;

  async function shortPick(order: OrderReportRecord, lines: readonly SupplyLine[]) {
    const { quote } = await shortPickOrder(order, lines, online);
    const saved = cancelsOrder(quote) ? 'Order cancelled: no items available' : 'Short-pick saved';
    // An order that is cancelled and was not prepaid skips the money text and says it was
    // cancelled. Otherwise the money text is shown, with `saved` for when there is none.
    showSuccessToast((cancelsOrder(quote) && !quote.prepaid ? null : shortPickMoneyText(quote, money)) ?? saved);
  }

  async function complete(page: PackingPage, choice: Pick<Packing, 'day' | 'supply'>) {
    // A parcel may hold orders given to someone else, so only those this person may pack are sent.
    const orders = getEligiblePackingOrders(page).filter(mayPack);
    const { packed, cancelled } = await packOrders({ ...choice, orders, storeId, actorId: userId, online });
    // Not awaited, so the toast and the next page do not wait for the batches to close.
    if (packed > 0) void closeFinishedBatches({ storeId, orders });
    // Comes after the packing has succeeded: if `packOrders` rejects, the ticks and drafts are
    // still there for another try.
    forgetPage(page);
    showSuccessToast(
      packed > 0
        ? `Packed ${packed} order(s) with a proposed delivery date — lock on Delivery Schedule`
        : `${cancelled} order(s) cancelled: no items available`,
    );
    // The parcel is already packed here, so a failed read becomes null and just drops the alert;
    // letting it reject would report the completion as failed.
    const charged = await readUnsuppliedMoney(
      storeId,
      orders.map(({ id }) => id),
    ).catch(() => null);
    const unsupplied = charged && unsuppliedMoneyText(charged, money);
    if (unsupplied) showAlert(page.customer, unsupplied);
    return findNextIncompletePageId(pages, page.id);
  }

  // An order without an entry in `supply` is put to the question as fully supplied.
  const mayDecide = (orders: readonly OrderReportRecord[], supply: Packing['supply']) =>
    askToSupply(
      orders.map((order) => ({
        id: order.id,
        isMarketplace: isMarketplacePackingOrder(order),
        lines: supply.get(order.id) ?? buildFullSupplyLines(order.items),
        ordered: order.items.map((item) => ({
          id: item.id,
          name: item.productName,
          quantity: orderedQuantityOf(item),
        })),
      })),
    );

  // Takes the fallback text first and returns the rejection handler, so it can be passed straight
  // to `catch` or `then`.
  const warn = (otherwise: string) => (failure: unknown) => showWarningToast(messageOr(failure, otherwise));
  return {
    viewer,
    reading,
    pages,
    checklist,
    filters,
    /** "complete", or the order whose short pick is being saved. */
    running,
    // Merges the change over the current filters: sending only `period` keeps the statuses and the
    // institution.
    setFilters: (change: Partial<PackingFilters>) => setPackingFilters(storeId, { ...filters, ...change }),
    mayPack,
    printing: () => ({ checklist, money, now: new Date() }),
    handleShortPickOrder: async (order: OrderReportRecord, lines: readonly SupplyLine[]) => {
      // Asked outside `run`, so the button does not show as loading while the question is open.
      if (!(await mayDecide([order], new Map([[order.id, lines]])))) return;
      await run(() => shortPick(order, lines).catch(warn('Could not save short-pick.')), order.id);
    },
    /** A completion that stops leaves the packer on the page. */
    completePackingPage: async (
      page: PackingPage,
      choice: Pick<Packing, 'day' | 'supply'>,
      onCompleted: (nextId: string | null) => void,
    ) => {
      // The same two tests as in `complete`, less the orders already decided, so nobody is asked
      // twice about a recorded quantity.
      const undecided = getEligiblePackingOrders(page).filter(
        (order) => mayPack(order) && !orderHasFulfillmentDecision(order),
      );
      if (!(await mayDecide(undecided, choice.supply))) return;
      // `warn` is the second argument of `then`, so it handles a failed completion but not an
      // error thrown by `onCompleted`, which would come after the packing is done.
      await run(
        () => complete(page, choice).then(onCompleted, warn('Failed to complete packing list. Please try again.')),
        'complete',
      );
    },
  };
}

export type PackingQueue = ReturnType<typeof usePackingQueue>;
