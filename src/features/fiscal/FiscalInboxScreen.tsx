/*
 * Reads the open outlet's fiscal inbox and lists its documents by queue, beside or above a summary
 * of the stamped money. The screen decides who may see the inbox and owns the read; InboxBody
 * draws the result and runs the actions. After an action, or when local data events name the
 * fiscal_events table, the inbox is read again, so the list changes through a fresh answer and is
 * not edited in place.
 */
import { router } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { Loaded, useServerData } from '@/components/data';
import { buildReportExportMenuItems } from '@/components/documents';
import { Banner, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showErrorToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report';
import {
  FISCAL_INBOX_SIMULATOR_BANNER,
  type FiscalInbox,
  type FiscalInboxAction,
  fiscalModeLabel,
  fiscalOutletSetupHref,
  isSimulatorInbox,
} from '@/lib/fiscal/inbox';
import { fiscalApiError } from '@/services/printing/fiscal';
import {
  fetchFiscalCallback,
  fetchFiscalInbox,
  markFiscalReprintDone,
  retryFiscalEvent,
} from '@/services/printing/fiscal/inbox';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { FiscalEventCard } from './FiscalEventCard';
import { buildInboxReportHtml, emptyInboxText, IN_FLIGHT, INBOX_TITLE, inboxEntries } from './inbox-report';
import { TaxPictureCard } from './TaxPictureCard';

/**
 * Each call takes the outlet id and then the event id, which lets act pick one by action name
 * without a switch.
 */
const CALLS = { retry: retryFiscalEvent, callback: fetchFiscalCallback, reprint_done: markFiscalReprintDone };
const SIDE_WIDTH = 320;
/**
 * Of a row 1120 wide, the side column takes 320 and the gap 24, which leaves 776 for the list.
 */
const PAGE_WIDTH = 1120;

/** The open outlet's e-VAT documents that need somebody, or are still on their way. */
export function FiscalInboxScreen({ onBack }: { onBack?: () => void }) {
  const goBack = useSafeBackHandler();
  const outlet = useAuthStore((state) => state.selectedStore);
  const { can, loading } = usePermission();
  // Stays null until there is an outlet and the permission to view financial reports; the Refresh
  // action hangs on it too.
  const storeId = outlet && can('reports', 'view_financial') ? outlet.id : null;
  const inbox = useServerData(storeId, () => fetchFiscalInbox(storeId ?? ''));

  // A stamp that arrives while the inbox is open takes its document off the list.
  const readAgain = useEffectEvent(inbox.retry);
  // What subscribe returns goes back to React as the cleanup of the effect.
  useEffect(() => localDataEvents.subscribe(({ tables }) => tables.includes('fiscal_events') && readAgain()), []);

  const shown = inbox.status === 'ready' ? inbox.data : null;
  // Stays undefined until the inbox is ready, so the export menu gets no builder for data that is
  // not there. The HTML is made only when the builder is called.
  const buildPrintHtml = shown && outlet ? () => buildInboxReportHtml(shown, outlet) : undefined;
  // While permissions load, the Loaded branch is kept, so the locked message does not flash before
  // the answer is known. Seeing the inbox and acting on it are separate rights: acting needs the
  // right to update settings. The layout does not scroll, because the FlatList inside does.
  return (
    <ReportScreenLayout
      title={INBOX_TITLE}
      subtitle={[outlet?.name, shown && fiscalModeLabel(shown.mode)].filter(Boolean).join(' · ')}
      onBack={onBack ?? goBack}
      actions={storeId ? [{ key: 'refresh', label: 'Refresh', icon: 'refresh-outline', onPress: inbox.retry }] : []}
      exportMenu={{ items: buildReportExportMenuItems({ printTitle: INBOX_TITLE, buildPrintHtml }) }}
      scrollable={false}
      columnWidth={PAGE_WIDTH}
    >
      {outlet && (storeId || loading) ? (
        <Loaded from={inbox} what="the fiscal inbox">
          {(data) => (
            <InboxBody
              inbox={data}
              storeId={outlet.id}
              currencyCode={outlet.currency_code}
              canAct={can('settings', 'update')}
              onChanged={inbox.retry}
            />
          )}
        </Loaded>
      ) : (
        <EmptyState
          icon="lock-closed-outline"
          title={outlet ? 'Ask the owner to check the Fiscal inbox.' : 'Open an outlet to see its fiscal inbox.'}
          actionLabel="Go back"
          onAction={onBack ?? goBack}
        />
      )}
    </ReportScreenLayout>
  );
}

interface InboxBodyProps {
  inbox: FiscalInbox;
  storeId: string;
  currencyCode: string | null | undefined;
  canAct: boolean;
  /**
   * Called after an action whether it succeeded or failed, since the list is to show what the
   * server holds now.
   */
  onChanged: () => void;
}

function InboxBody({ inbox, storeId, currencyCode, canAct, onChanged }: InboxBodyProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const [busyId, setBusyId] = useState<string | null>(null);
  const act = async (eventId: string, action: FiscalInboxAction) => {
    // One action at a time for the whole inbox, not one for each document.
    if (busyId) return;
    setBusyId(eventId);
    // A failure becomes a toast and the promise still resolves, so the two lines below run either
    // way and the buttons are freed.
    await CALLS[action](storeId, eventId).catch((error) => showErrorToast(fiscalApiError(error).message));
    setBusyId(null);
    onChanged();
  };

  // Both queues in one flat array, which the headings rely on: entries of one queue must stand
  // next to each other.
  const entries = inboxEntries(inbox);
  const simulator = isSimulatorInbox(inbox) ? <Banner tone="warning" title={FISCAL_INBOX_SIMULATOR_BANNER} /> : null;
  // With e-VAT off the picture still shows as long as documents are left over from either queue.
  const picture =
    inbox.enabled || entries.length > 0 ? (
      <TaxPictureCard picture={inbox.tax_picture} currencyCode={currencyCode} />
    ) : null;
  // A heading is drawn where the queue differs from that of the entry before. With 2 documents
  // that need somebody and 3 in flight, headings come at index 0, which has no entry before it,
  // and at index 2, reading 2 and 3. On mobile the banner and the picture become the list's header
  // and footer, so they scroll with it. The extraData makes the rows redraw when busyId or canAct
  // changes though the entries did not.
  return (
    <View style={styles.columns}>
      <FlatList
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        contentContainerStyle={styles.stack}
        data={entries}
        extraData={[busyId, canAct]}
        keyExtractor={({ event }) => event.id}
        ListHeaderComponent={isMobile ? simulator : null}
        ListFooterComponent={isMobile ? picture : null}
        ListEmptyComponent={
          <EmptyState
            icon={inbox.enabled ? 'checkmark-done-outline' : 'receipt-outline'}
            title={emptyInboxText(inbox)}
            actionLabel={canAct && !inbox.enabled ? 'Set up EVAT' : undefined}
            onAction={() => router.push(fiscalOutletSetupHref(storeId))}
          />
        }
        renderItem={({ item: { event, queue }, index }) => (
          <View style={styles.entry}>
            {entries[index - 1]?.queue === queue ? null : (
              <Text role="heading" aria-level={2} style={[styles.queue, { color: colors.neutralStrong }]}>
                {`${queue} · ${(queue === IN_FLIGHT ? inbox.in_flight : inbox.needs_you).length}`}
              </Text>
            )}
            <FiscalEventCard
              event={event}
              isInFlight={queue === IN_FLIGHT}
              canAct={canAct}
              busyId={busyId}
              onAction={(action) => act(event.id, action)}
            />
          </View>
        )}
      />
      {!isMobile && picture ? (
        <View style={[styles.stack, styles.side]}>
          {simulator}
          {picture}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  columns: { flex: 1, flexDirection: 'row', gap: 24 },
  list: { flex: 1 },
  stack: { gap: 12, paddingTop: 8, paddingBottom: 32 },
  side: { width: SIDE_WIDTH },
  entry: { gap: 12 },
  queue: { fontSize: FONT_SIZE.md, fontWeight: '700' },
});
