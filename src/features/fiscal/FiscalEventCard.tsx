/*
 * Shows one fiscal document as a card: its type and number, a status badge, its channel and mode,
 * when it was made with any error, and the buttons for what can be done. The card holds no state
 * and calls no service. It reports the chosen action through onAction, and the parent's busyId
 * comes back to lock the buttons while that action runs.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button, Card, StatusBadge } from '@/components/kit';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import {
  FISCAL_INBOX_SIMULATOR_BANNER,
  type FiscalInboxAction,
  type FiscalInboxEvent,
  fiscalChannelLabel,
  fiscalDocTypeLabel,
  fiscalEventTone,
  fiscalInboxActions,
  fiscalModeLabel,
  fiscalNeedsYouLabel,
  formatFiscalErrorPlain,
} from '@/lib/fiscal/inbox';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Keyed by action, as the card spreads the entry straight into Button; a new FiscalInboxAction
 * needs an entry here. The const assertion keeps each variant a literal type instead of a plain
 * string.
 */
const BUTTONS = {
  retry: { title: 'Retry', variant: 'primary' },
  callback: { title: 'Fetch callback', variant: 'secondary' },
  reprint_done: { title: 'Mark reprinted', variant: 'secondary' },
} as const;

interface FiscalEventCardProps {
  event: FiscalInboxEvent;
  /** On its way, and in time: nothing is to be done about it. */
  isInFlight: boolean;
  /**
   * Whether the user may act at all; a document in flight is held back even when this is true.
   */
  canAct: boolean;
  /** The event, of all in the inbox, whose action is running. */
  busyId: string | null;
  /**
   * Names only the action, so the parent has to bind the event's id itself.
   */
  onAction: (action: FiscalInboxAction) => void;
}

export function FiscalEventCard({ event, isInFlight, canAct, busyId, onAction }: FiscalEventCardProps) {
  const colors = useThemeColor();
  // The second argument is true only for a user who may act on a document that is not in flight.
  // An empty result leaves out the whole button row, and its top margin with it.
  const actions = fiscalInboxActions(event, canAct && !isInFlight);
  const mode = event.mode === 'simulator' ? FISCAL_INBOX_SIMULATOR_BANNER : fiscalModeLabel(event.mode);
  // Empty parts are filtered out before the join, so a document without an error text shows its
  // date and no trailing dot.
  const when = [formatReportDateTime(event.created_at), formatFiscalErrorPlain(event.last_error)];
  // Used by the badge only while the document is in flight; otherwise the badge says what is
  // needed from the user.
  const progress = event.status === 'sent' ? 'Sent to GRA' : 'Queued';
  const line = [styles.line, { color: colors.neutral }];
  return (
    <Card style={styles.card}>
      <View style={styles.head}>
        <Text numberOfLines={1} style={[styles.title, { color: colors.neutralStrong }]}>
          {`${fiscalDocTypeLabel(event.doc_type)} · ${event.invoice_number || 'No invoice yet'}`}
        </Text>
        <StatusBadge label={isInFlight ? progress : fiscalNeedsYouLabel(event)} tone={fiscalEventTone(event)} />
      </View>
      <Text style={line}>{`${fiscalChannelLabel(event.channel)} · ${mode}`}</Text>
      <Text style={line}>{when.filter(Boolean).join(' · ')}</Text>
      {actions.length > 0 ? (
        <View style={styles.actions}>
          {actions.map((action) => (
            <Button
              key={action}
              size="sm"
              {...BUTTONS[action]}
              loading={busyId === event.id}
              disabled={busyId !== null}
              onPress={() => onAction(action)}
            />
          ))}
        </View>
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: 4 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  title: { flexShrink: 1, fontSize: FONT_SIZE.md, fontWeight: '700' },
  line: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 8 },
});
