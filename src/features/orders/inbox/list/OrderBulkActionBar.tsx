/*
 * Draws the bar for the ticked orders: their count with a Clear button, an optional hint, and the
 * bulk actions. The actions given are split into one filled button and the secondary ones, and the
 * width decides where the latter go: beside the filled button on a wide window, into an action
 * sheet behind More on a narrow one. The bar keeps no state; a press is passed to the caller,
 * which says through `running` what is under way.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { OrderText } from '@/components/orders/OrderText';
import { showActionSheet } from '@/components/overlays/alerts';
import {
  type BulkAction,
  type BulkActionId,
  getPrimaryBulkAction,
  getSecondaryBulkActions,
} from '@/lib/orders/bulk-actions';
import { useThemeColor } from '@/theme/theme-store';

interface OrderBulkActionBarProps {
  count: number;
  actions: readonly BulkAction[];
  hint: string | null;
  isWide: boolean;
  /**
   * Compared with the action ids: a button shows as loading while this equals its own id, and null
   * leaves them idle.
   */
  running: string | null;
  onClear(): void;
  onAction(id: BulkActionId): void;
}

export function OrderBulkActionBar({
  count,
  actions,
  hint,
  isWide,
  running,
  onClear,
  onAction,
}: OrderBulkActionBarProps) {
  const colors = useThemeColor();
  // None is asked of it on a card that ends above the tab bar.
  const paddingBottom = useTabBarSafePadding(12) || 12;
  const secondary = getSecondaryBulkActions(actions);
  // Without a primary action, a narrow window fills its one button with the first secondary
  // action, which then stands in the More sheet as well. If there is no secondary one either,
  // `secondary[0]` is undefined and no button is drawn. A wide window shows the secondary actions
  // as buttons anyway, so null here keeps the first from appearing twice.
  const filled = getPrimaryBulkAction(actions) ?? (isWide ? null : secondary[0]);
  const showMore = () =>
    showActionSheet(`${count} selected`, undefined, [
      ...secondary.map(({ id, label }) => ({ text: label, onPress: () => onAction(id) })),
      { text: 'Cancel', style: 'cancel' },
    ]);
  return (
    <View
      style={[styles.bar, { paddingBottom, borderColor: colors.surfaceBorder, backgroundColor: colors.surfaceMuted }]}
    >
      <View style={styles.row}>
        <OrderText as="strong" style={styles.grow}>{`${count} selected`}</OrderText>
        <Button title="Clear" variant="ghost" size="sm" onPress={onClear} />
        {isWide ? null : (
          <Button title="More" accessibilityLabel="More bulk actions" variant="ghost" size="sm" onPress={showMore} />
        )}
      </View>
      {hint ? <OrderText as="note">{hint}</OrderText> : null}
      <View style={styles.row}>
        {filled ? (
          <Button
            title={filled.label}
            icon={<Icon name={filled.icon} size={18} color={colors.primaryOnSurface} />}
            loading={running === filled.id}
            onPress={() => onAction(filled.id)}
            style={styles.grow}
          />
        ) : null}
        {(isWide ? secondary : []).map(({ id, label }) => (
          <Button key={id} title={label} variant="secondary" loading={running === id} onPress={() => onAction(id)} />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { gap: 8, paddingHorizontal: 16, paddingTop: 8, borderTopWidth: 1 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  grow: { flexGrow: 1 },
});
