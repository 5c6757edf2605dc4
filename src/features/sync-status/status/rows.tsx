/*
 * Draws one upload or one sync cycle as a list item. An upload row works out its badge, error,
 * detail and buttons from the item and the outbox's rules, then passes a pressed action up through
 * `onAction` without carrying it out. Being held for another outlet takes precedence: it sets the
 * badge and hides the error and the attempt count.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { type BadgeTone, Button, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import type { OutboundStatusItem, SyncActivityEntry } from '@/services/sync/outbox';
import {
  HELD_FOR_OTHER_OUTLET_COPY,
  isListingCode,
  plainLanguagePushError,
} from '@/services/sync/outbox/wording/upload-copy';
import {
  canDiscardBlockedOutbound,
  canDropBlockedCustomerDelete,
  canRetryBlockedOutbound,
  isHeldForOtherOutlet,
} from '@/services/sync/outbox/wording/upload-rules';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Keyed by an upload's `syncStatus` and by a cycle's `outcome` alike. A status without an entry
 * gives the badge an undefined tone.
 */
const TONES: Partial<Record<string, BadgeTone>> = {
  failed: 'danger',
  processing: 'warning',
  pending: 'primary',
  success: 'success',
  partial: 'warning',
};

export type UploadAction = 'retry' | 'drop' | 'discard';

/**
 * `Record` makes the compiler demand an entry for each new action. `ink` is a theme colour key for
 * both the icon and the text; `spoken` is the accessibility label.
 */
const ACTIONS: Record<UploadAction, { text: string; spoken: string; icon: IconName; ink: 'primary' | 'danger' }> = {
  retry: { text: 'Retry upload', spoken: 'Retry this upload', icon: 'refresh', ink: 'primary' },
  drop: { text: 'Drop this upload', spoken: 'Drop this upload', icon: 'trash', ink: 'danger' },
  discard: { text: 'Discard', spoken: 'Discard this upload', icon: 'close-circle', ink: 'danger' },
};

interface OutboundRowProps {
  item: OutboundStatusItem;
  canManageQueue: boolean;
  /**
   * True while some row is being settled, not just this one.
   */
  isBusy: boolean;
  onAction(action: UploadAction, item: OutboundStatusItem): void;
}

export function OutboundRow({ item, canManageQueue, isBusy, onAction }: OutboundRowProps) {
  const colors = useThemeColor();
  const { syncStatus, retryPolicyReason, lastError, pushAttempts } = item;
  const isHeld = isHeldForOtherOutlet(item);
  // Order matters: an item both held and in need of review reads HELD. The tone of a review badge
  // still comes from `syncStatus`, so a failed one is shown as danger.
  const badge = isHeld ? 'HELD' : retryPolicyReason === 'needs_review' ? 'NEEDS REVIEW' : syncStatus;
  // Must be known before the detail, which is cut by it: a detail "Sale 12. No stock" with the
  // error "No stock" becomes "Sale 12.", and the error appears once, in its own line.
  const error =
    !isHeld && lastError && !isListingCode(lastError) ? plainLanguagePushError(lastError, retryPolicyReason) : null;
  // The detail ends with why the change has stopped, which is often that same error.
  const detail = error && item.detail?.endsWith(error) ? item.detail.slice(0, -error.length).trim() : item.detail;
  // Array order is button order. Retry is withheld while the hold competes, and a rule that says
  // no leaves false, which the filter removes. `as const` keeps the literal types needed to look
  // up `ACTIONS`.
  const offered = [
    canRetryBlockedOutbound(item) && !item.hold?.competes && ('retry' as const),
    canDropBlockedCustomerDelete(item) && ('drop' as const),
    canDiscardBlockedOutbound({ ...item, canManageQueue }) && ('discard' as const),
  ].filter((action) => action !== false);
  return (
    <View role="listitem" style={[styles.row, { borderColor: colors.surfaceBorder }]}>
      <View style={styles.line}>
        <Label numberOfLines={2} style={styles.title}>
          {item.entityLabel}
        </Label>
        <StatusBadge label={badge} tone={isHeld ? 'primary' : TONES[syncStatus]} />
      </View>
      {detail ? <Hint numberOfLines={6}>{detail}</Hint> : null}
      <Hint>Queued {formatReportDateTime(item.createdAt)}</Hint>
      {!isHeld && pushAttempts > 0 ? <Hint>Upload attempts: {pushAttempts}</Hint> : null}
      {isHeld && !item.detail?.includes(HELD_FOR_OTHER_OUTLET_COPY) ? <Hint>{HELD_FOR_OTHER_OUTLET_COPY}</Hint> : null}
      <ErrorLine text={error} />
      {offered.length > 0 ? (
        <View style={styles.line}>
          {offered.map((action) => {
            const { text, spoken, icon, ink } = ACTIONS[action];
            return (
              <Button
                key={action}
                variant="ghost"
                size="sm"
                accessibilityLabel={spoken}
                icon={<Icon name={icon} size={18} color={colors[ink]} />}
                disabled={isBusy}
                onPress={() => onAction(action, item)}
              >
                <Label variant="sm" style={{ color: colors[ink] }}>
                  {text}
                </Label>
              </Button>
            );
          })}
        </View>
      ) : null}
    </View>
  );
}

export function ActivityRow({ item }: { item: SyncActivityEntry }) {
  const colors = useThemeColor();
  // Compared with null so that a zero is still shown: 3 processed, 3 ok, 0 failed and no duration
  // give "processed 3 · ok 3 · failed 0". With all four null the row shows a dash.
  const counts = [
    item.processed !== null && `processed ${item.processed}`,
    item.succeeded !== null && `ok ${item.succeeded}`,
    item.failed !== null && `failed ${item.failed}`,
    item.durationMs !== null && `${item.durationMs} ms`,
  ];
  return (
    <View role="listitem" style={[styles.row, { borderColor: colors.surfaceBorder }]}>
      <View style={styles.line}>
        <StatusBadge label={item.outcome} tone={TONES[item.outcome]} />
        <Hint style={styles.grow}>{item.trigger}</Hint>
        <Hint>{formatReportDateTime(item.timestamp)}</Hint>
      </View>
      <Hint>{counts.filter(Boolean).join(' · ') || '—'}</Hint>
      <ErrorLine text={item.errorMessage} />
    </View>
  );
}

function ErrorLine({ text }: { text: string | null }) {
  const colors = useThemeColor();
  // Line breaks become spaces so that they don't use up the three lines allowed.
  return text ? (
    <AppText variant="sm" selectable numberOfLines={3} style={{ color: colors.danger }}>
      {text.replace(/\n+/g, ' ')}
    </AppText>
  ) : null;
}

const styles = StyleSheet.create({
  row: { gap: 4, paddingVertical: 12, borderTopWidth: StyleSheet.hairlineWidth },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  title: { flex: 1 },
  grow: { flexGrow: 1 },
});
