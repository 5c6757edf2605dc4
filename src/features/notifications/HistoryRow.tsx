/*
 * Renders one stored notification as a row: a tinted icon, the title, an optional body and a line
 * of small facts. The entry's type picks icon and colour, its action picks the word and its tone.
 * Both lookups have a fallback, so an unfamiliar value still gives a complete row.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { RowText } from '@/components/kit/LongList';
import { receivedAgeText } from '@/lib/dates/age';
import type { NotificationHistoryItem } from '@/services/messages/notification-history';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { tintOf } from './CollapsibleSection';

type Look = readonly [icon: IconName, color: ColorKey];

/**
 * Stands in for any type that LOOKS does not list.
 */
const PLAIN: Look = ['notifications-outline', 'primary'];
const LOOKS = new Map<string, Look>([
  ['role_changed', ['id-card-outline', 'primary']],
  ['suspended', ['pause-circle-outline', 'warningStrong']],
  ['unsuspended', ['checkmark-circle-outline', 'success']],
  ['removed', ['person-remove-outline', 'danger']],
]);

/**
 * An action that is missing here is printed as its raw string.
 */
const ACTIONS = new Map([
  ['received', 'Received'],
  ['synced', 'Synced'],
  ['dismissed', 'Dismissed'],
  ['tapped', 'Opened'],
]);

export function HistoryRow({ item }: { item: NotificationHistoryItem }) {
  const colors = useThemeColor();
  // The second half is a palette key, not a colour, so the row follows the theme: 'removed' gives
  // 'danger', used in full for the icon and through tintOf for the circle behind it.
  const [icon, color] = LOOKS.get(item.type) ?? PLAIN;
  const isSynced = item.action === 'synced';
  // One element used in up to two places. The second dot comes together with the store name, so an
  // entry without a store does not end in a stray dot.
  const dot = <View style={[styles.dot, { backgroundColor: colors.neutralSubtle }]} />;
  return (
    <View style={styles.row}>
      <View style={[styles.circle, { backgroundColor: tintOf(colors[color]) }]}>
        <Icon name={icon} size={18} color={colors[color]} />
      </View>
      <View style={styles.words}>
        <RowText weight="semiBold">{item.title}</RowText>
        {item.body ? <RowText numberOfLines={8}>{item.body}</RowText> : null}
        <View style={styles.meta}>
          <RowText tone="neutral">{receivedAgeText(item.receivedAt)}</RowText>
          {dot}
          <RowText tone={isSynced ? 'success' : 'neutral'} weight={isSynced ? 'medium' : 'regular'}>
            {ACTIONS.get(item.action) ?? item.action}
          </RowText>
          {item.storeName ? (
            <>
              {dot}
              <RowText tone="neutral" style={styles.outlet}>
                {item.storeName}
              </RowText>
            </>
          ) : null}
        </View>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12 },
  circle: { width: 40, height: 40, borderRadius: 20, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1 },
  meta: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  dot: { width: 4, height: 4, borderRadius: 2 },
  outlet: { maxWidth: 100 },
});
