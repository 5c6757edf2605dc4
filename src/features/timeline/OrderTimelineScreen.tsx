/*
 * Loads one order's story and lays it out as a page with summary, payments, timeline and items,
 * plus header actions to share a statement or report a problem. The outer screen owns the loading
 * and the report sheet; once a context exists, Story takes over the layout, scrolling,
 * highlighting and the cheque sheet. The payment card and the timeline are linked through event
 * ids: the card asks for a jump, and Story finds the row registered under that id and scrolls to
 * it. On wide windows the cards stand in two columns, otherwise in one.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Loaded } from '@/components/data';
import { Banner, Card, EmptyState, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showErrorToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report';
import type { PageHeaderAction } from '@/components/report/page-header-actions';
import { formatCurrency } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { timelineEventIdForPaidTender, timelineEventIdForPendingCheque } from '@/lib/orders/timeline/money';
import type { OrderTimelineContext, OrderTimelineEvent } from '@/lib/orders/timeline/records';
import { buildOrderTimelineStatementText, reconciliationText } from '@/lib/orders/timeline/statement';
import { shareText } from '@/platform/files/share-text';
import { useMinWidth } from '@/theme/responsive';
import { OrderItemsCard, OrderSummaryCard } from './OrderCards';
import { OrderTimelineChequeSheet } from './OrderTimelineChequeSheet';
import { OrderTimelineMoneyCard } from './OrderTimelineMoneyCard';
import { ReportSaleProblemSheet } from './ReportSaleProblemSheet';
import { TimelineEventRow } from './TimelineEventRow';
import { type TimelineSale, useOrderTimeline } from './use-order-timeline';

const PAGE_WIDTH = 1040;
/**
 * How long a row stays highlighted after the latest jump to it.
 */
const HIGHLIGHT_MS = 2500;

export function OrderTimelineScreen(sale: TimelineSale) {
  const goBack = useSafeBackHandler();
  const story = useOrderTimeline(sale);
  const [isReporting, setIsReporting] = useState(false);
  // Null while the story isn't ready, and also when loading finished without finding the order.
  // Sharing is disabled in both cases.
  const context = story.status === 'ready' ? story.data : null;
  const reference = formatShortOrderReference(sale.saleId);

  const shareStatement = () => {
    // The disabled action already covers this case, but the check also narrows context to a
    // non-null value for the lines below.
    if (!context) return;
    const formatMoney = (cents: number) => formatCurrency(cents, sale.currencyCode);
    const text = buildOrderTimelineStatementText(context, { formatMoney, formatDate: sale.formatDate });
    // Nothing awaits this promise, so a rejection has to be handled here to reach the user as a
    // toast.
    shareText({ title: `Order ${reference}`, text }).catch(() =>
      showErrorToast('Could not share the statement. Try again.'),
    );
  };
  // Reporting has no disabled state on purpose of use: the report sheet accepts a null context, so
  // a story that failed to load can be reported too.
  const actions: PageHeaderAction[] = [
    { key: 'share', label: 'Share statement', icon: 'share-outline', onPress: shareStatement, disabled: !context },
    { key: 'report', label: 'Report a problem', icon: 'flag-outline', onPress: () => setIsReporting(true) },
  ];
  return (
    <ReportScreenLayout
      title="Order timeline"
      subtitle={`Order #${reference}`}
      onBack={goBack}
      actions={actions}
      scrollable={false}
      headerStyle={styles.page}
      bodyStyle={styles.body}
    >
      <Loaded from={story} what="this order">
        {(loaded) =>
          loaded ? (
            <Story context={loaded} sale={sale} />
          ) : (
            <EmptyState
              icon="receipt-outline"
              title="This order isn't on this device"
              description="It may belong to another outlet, or not have synced yet."
              actionLabel="Go back"
              onAction={goBack}
            />
          )
        }
      </Loaded>
      {isReporting ? (
        <ReportSaleProblemSheet sale={sale} context={context} onClose={() => setIsReporting(false)} />
      ) : null}
    </ReportScreenLayout>
  );
}

/**
 * Lays out a loaded order and connects its parts. It keeps three things between renders: the
 * mounted rows, the highlighted event and the event whose cheque is open.
 */
function Story({ context, sale: { currencyCode, formatDate } }: { context: OrderTimelineContext; sale: TimelineSale }) {
  const { timeline, reconciliation, loadIssues } = context;
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const scroll = useRef<ScrollView>(null);
  // The common origin for measuring rows. It wraps the whole scroll content, so an offset within
  // it is also a scroll position. collapsable={false} keeps Android from flattening the view away,
  // which would leave nothing to measure against.
  const page = useRef<View>(null);
  // Mounted rows by event id, filled by the ref callbacks below and read by jumpTo. Being a ref,
  // it can change without causing another render.
  const rows = useRef(new Map<string, View>());
  // Held in an object so that every jump is a new value. A second jump to the same id would
  // otherwise leave the state equal, and the timer would not start again.
  const [highlighted, setHighlighted] = useState<{ id: string } | null>(null);
  // The whole event is kept because the sheet needs its amount, details and actor. For the amount,
  // sourcePaymentCents comes before amountCents, and 0 is used when both are missing.
  const [cheque, setCheque] = useState<OrderTimelineEvent | null>(null);
  // The cleanup cancels the previous timer on a new jump and on unmount. Without it, a jump made
  // 2000 ms after another would lose its highlight after only 500 ms.
  useEffect(() => {
    if (!highlighted) return;
    const timer = setTimeout(() => setHighlighted(null), HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [highlighted]);

  // Highlights the row, then measures its offset within the page and scrolls to 96 above it, so
  // that the row doesn't sit right at the top edge. An offset of 500 scrolls to 404, while one of
  // 60 would be negative and becomes 0. If no row is registered under the id, nothing scrolls.
  const jumpTo = (id: string) => {
    setHighlighted({ id });
    if (page.current)
      rows.current
        .get(id)
        ?.measureLayout(page.current, (_x, y) => scroll.current?.scrollTo({ y: Math.max(0, y - 96) }));
  };
  // Finds the ledger row that belongs to the event's cheque, or undefined if none has that id.
  const ledgerRowOf = (event: OrderTimelineEvent) =>
    context.ledgerRows.find(({ id }) => id === event.chequeCreditTransactionId);
  // An event needs a cheque transaction id, and either details of its own or a matching ledger
  // row. When the sheet opens, the event's own details come first and the ledger row's fill in.
  // The result is truthy or falsy and not strictly a boolean.
  const hasCheque = (event: OrderTimelineEvent) =>
    event.chequeCreditTransactionId && (event.chequeDetails || ledgerRowOf(event));
  return (
    <ScrollView ref={scroll} keyboardShouldPersistTaps="handled">
      <View ref={page} collapsable={false} style={[styles.page, styles.content, isWide && styles.columns]}>
        <View style={[styles.stack, isWide && styles.side]}>
          <OrderSummaryCard context={context} currencyCode={currencyCode} formatDate={formatDate} />
          <OrderTimelineMoneyCard
            presentation={context.moneySummary.presentation}
            currencyCode={currencyCode}
            onJumpToTimeline={jumpTo}
            timelineTargetForPaid={(key) => timelineEventIdForPaidTender(timeline, key)}
            timelineTargetForPendingCheque={(id) => timelineEventIdForPendingCheque(timeline, id)}
          />
        </View>
        <View style={[styles.stack, isWide && styles.main]}>
          {loadIssues.length > 0 ? (
            <Banner
              tone="warning"
              title={`Could not read ${loadIssues.join(', ')}. This timeline may be incomplete.`}
            />
          ) : null}
          {reconciliation ? (
            <Banner
              tone="warning"
              title={`Note: ${reconciliationText(reconciliation, (cents) => formatCurrency(cents, currencyCode))}`}
            />
          ) : null}
          <Card style={styles.stack}>
            <SectionHeading>Timeline</SectionHeading>
            <View role="list">
              {timeline.map((event, index) => (
                <TimelineEventRow
                  key={event.id}
                  ref={(row) => {
                    // React passes the view when the row mounts and null when it goes, so removed
                    // rows leave the map. As this callback is new on every render, React also
                    // clears and sets the entry again each time.
                    if (row) rows.current.set(event.id, row);
                    else rows.current.delete(event.id);
                  }}
                  event={event}
                  isLast={index === timeline.length - 1}
                  isHighlighted={event.id === highlighted?.id}
                  currencyCode={currencyCode}
                  formatDate={formatDate}
                  onViewCheque={hasCheque(event) ? () => setCheque(event) : undefined}
                />
              ))}
            </View>
          </Card>
          <OrderItemsCard context={context} currencyCode={currencyCode} />
        </View>
      </View>
      {cheque ? (
        <OrderTimelineChequeSheet
          visible
          onClose={() => setCheque(null)}
          currencyCode={currencyCode}
          amountCents={cheque.sourcePaymentCents ?? cheque.amountCents ?? 0}
          chequeDetails={cheque.chequeDetails ?? ledgerRowOf(cheque)?.chequeDetails}
          actorName={cheque.actorName}
        />
      ) : null}
    </ScrollView>
  );
}

/**
 * The header and the content share the page style, so their edges line up on wide windows. The
 * side and main columns split the row 2 to 3, and minWidth 0 lets them shrink below the width of
 * their contents instead of overflowing.
 */
const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: PAGE_WIDTH, alignSelf: 'center' },
  body: { paddingHorizontal: 0 },
  content: { gap: 12, paddingHorizontal: 16, paddingBottom: 32 },
  columns: { flexDirection: 'row', alignItems: 'flex-start' },
  stack: { gap: 12 },
  side: { flex: 2, minWidth: 0 },
  main: { flex: 3, minWidth: 0 },
});
