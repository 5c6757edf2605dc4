/*
 * Prints sync events as selectable monospaced text and offers them for copying. The screen shows a
 * short clock time, title and body; the copy carries the full receivedAt value and the event's
 * data as well.
 */
import { Platform, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { clockTime } from '@/lib/dates/clock-time';
import type { NotificationHistoryItem } from '@/services/messages/notification-history';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

async function copy(events: readonly NotificationHistoryItem[]): Promise<void> {
  // One line per event. The data is written as JSON, and join leaves an empty place for a part
  // that is null or undefined.
  const text = events
    .map(({ receivedAt, title, body, data }) => [receivedAt, title, body, JSON.stringify(data)].join(' '))
    .join('\n');
  // The clipboard module is loaded on the first press. The catch covers both a failed import and a
  // failed write, so either ends in the error toast instead of an unhandled rejection.
  const isCopied = await import('expo-clipboard').then(({ setStringAsync }) => setStringAsync(text)).catch(() => false);
  if (isCopied) showSuccessToast('Sync log copied');
  else showErrorToast('Could not copy the sync log');
}

/** What sync did lately, for support. */
export function SyncLog({ events }: { events: readonly NotificationHistoryItem[] }) {
  // Nothing is sorted here: the label holds only as long as the caller passes the events newest
  // first.
  const colors = useThemeColor();
  return (
    <View style={[styles.block, { backgroundColor: colors.surfaceMuted }]}>
      <View style={styles.header}>
        <RowText tone="neutral" weight="semiBold" uppercase>
          Newest first
        </RowText>
        <Button variant="outline" size="sm" title="Copy" onPress={() => copy(events)} />
      </View>
      <Text selectable style={[styles.lines, { color: colors.neutralStrong }]}>
        {events.map(({ receivedAt, title, body }) => `${clockTime(new Date(receivedAt))} ${title} ${body}`).join('\n')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 8, padding: 12, borderRadius: 12 },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  lines: { fontSize: FONT_SIZE.sm, fontFamily: Platform.select({ ios: 'Menlo', default: 'monospace' }) },
});
