/*
 * Draws one shelf with its name and, if there are actions, a menu button. It knows nothing of
 * rights: the caller passes an empty list to make the row read-only.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { AnchoredMenu, type AnchoredMenuItem, Button } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export function ShelfRow({ name, actions }: { name: string; actions: readonly AnchoredMenuItem[] }) {
  const colors = useThemeColor();
  // The menu hands its trigger's ref and press handler to the button, and both must be passed on.
  // The button holds just an icon, so its label names the shelf for screen readers.
  return (
    <View style={styles.row}>
      <Icon name="pricetag-outline" size={20} color={colors.neutral} />
      <Text numberOfLines={2} style={[styles.name, { color: colors.neutralStrong }]}>
        {name}
      </Text>
      {actions.length > 0 ? (
        <AnchoredMenu items={actions}>
          {({ triggerRef, onPress }) => (
            <Button ref={triggerRef} variant="ghost" accessibilityLabel={`Change ${name}`} onPress={onPress}>
              <Icon name="ellipsis-horizontal" size={20} color={colors.neutralStrong} />
            </Button>
          )}
        </AnchoredMenu>
      ) : null}
    </View>
  );
}

/**
 * The minimum height keeps rows without a menu button from falling below 56.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 56, paddingLeft: 16, paddingVertical: 6 },
  name: { flex: 1, fontSize: FONT_SIZE.md, fontWeight: '600' },
});
