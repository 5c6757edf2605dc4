/*
 * Joins the ticket queue to the work on the selected ticket and lays both out for the width of the
 * window. The route parameters feed useServeQueue, whose result feeds useServing, and
 * serving.on(selected) gives the page what it needs for one ticket. With tickets and a wide window
 * the list stands beside the ticket; on a narrow one a strip stands above it. Dialogs are drawn
 * outside the page, from serving.dialog, so they do not depend on the selected ticket.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Loaded } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useFulfilmentModeRouteGuard } from '@/components/orders/use-fulfilment-mode';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { HeaderSyncButton } from '@/components/status/SyncStatusBar';
import { firstRouteParam } from '@/lib/orders/tickets/queue';
import { TicketDialog } from './TicketDialog';
import { TicketPage } from './TicketPage';
import { TicketList, TicketStrip } from './TicketQueue';
import { type ServeQueue, useServeQueue } from './use-serve-queue';
import { useServing } from './use-serving';
import { goneTicketText } from './wording';

/** One person takes an order from the shelf to the customer, one ticket at a time. */
export function ServeScreen() {
  useFulfilmentModeRouteGuard();
  const viewer = useOrdersViewer();
  const { saleId, openedAt, short } = useLocalSearchParams<{ saleId?: string; openedAt?: string; short?: string }>();
  // Opening the same sale again with a new openedAt gives a different link, which tells the two
  // visits apart though saleId is equal.
  const link = `${saleId}:${openedAt}`;
  const queue = useServeQueue(viewer, firstRouteParam(saleId), link);
  const serving = useServing(queue, viewer, short ? { saleId: firstRouteParam(saleId), link } : null);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  // Has to stay below the hooks: React needs them called in the same order on each render,
  // whatever the viewer may do.
  if (!viewer.canView) return null;

  const { tickets, selected } = queue;
  const hasTickets = tickets.length > 0;
  // An empty queue takes the single pane even on a wide window, so NoTicket fills the screen
  // rather than sitting beside an empty list.
  const isBeside = hasTickets && isSplit;
  // The key remounts the page when another ticket is selected, so component state inside it does
  // not carry over from one customer to the next.
  const ticket = selected ? (
    <View key={selected.id} style={styles.page}>
      <TicketPage serving={serving.on(selected)} queue={queue} />
    </View>
  ) : (
    <NoTicket queue={queue} />
  );
  return (
    <ReportScreenLayout
      title="Serve"
      scrollable={false}
      compactChrome={!isSplit}
      headerActionsEnd={<HeaderSyncButton onSynced={queue.reading.retry} />}
    >
      <View style={styles.page}>
        {hasTickets && !isSplit ? <TicketStrip queue={queue} money={viewer.money} /> : null}
        <MasterDetailShell
          {...PATTERN_B}
          framed
          master={isBeside ? <TicketList queue={queue} money={viewer.money} /> : ticket}
          hasSelection
          detail={isBeside ? ticket : undefined}
          // A ticket ends with its next step, at the window's foot.
          style={styles.whole}
          masterStyle={isBeside ? null : styles.whole}
        />
      </View>
      {serving.dialog ? (
        <TicketDialog {...serving.dialog} viewer={viewer} onClose={serving.closeDialog} onPaid={serving.closePaid} />
      ) : null}
    </ReportScreenLayout>
  );
}

function NoTicket({ queue }: { queue: ServeQueue }) {
  // Comes before the reading state, so word of a ticket that has gone shows even while the queue
  // is loading or has failed.
  const { gone } = queue;
  if (gone)
    return <EmptyState icon="hand-left-outline" title={goneTicketText(gone)} description="Choose the next ticket." />;
  return (
    <Loaded from={queue.reading} what="the tickets">
      {() => (
        <EmptyState
          icon={queue.focusMissed ? 'help-circle-outline' : 'ticket-outline'}
          title={queue.focusMissed ? "That order isn't open to serve" : 'No tickets to serve'}
          description={
            queue.focusMissed
              ? 'It may be delivered, cancelled or with somebody else.'
              : 'Orders from the marketplace, and sales to deliver later, show here.'
          }
          actionLabel="See all orders"
          onAction={() => router.navigate('/(tabs)/orders')}
        />
      )}
    </Loaded>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, gap: 8 }, whole: { flexGrow: 1 } });
