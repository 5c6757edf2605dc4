/*
 * Draws one pressable settings row with its icon, title and description, and a rule below it
 * unless it is the last. While busy it takes no presses and a spinner stands where the chevron
 * was.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { RowText, Rule } from '@/components/kit/LongList';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

export interface SupportRowProps {
  icon: IconName;
  title: string;
  description: string;
  /**
   * Nothing waits for the result, so a caller with long work must set busy itself.
   */
  onPress(): void;
  busy?: boolean;
  /** The last of its group has no line below it. */
  last?: boolean;
}

/**
 * The rule is a sibling of the Pressable, which keeps it out of the highlight and the pressable
 * area.
 */
export function SupportRow({ icon, title, description, onPress, busy = false, last = false }: SupportRowProps) {
  const colors = useThemeColor();
  return (
    <>
      <Pressable
        role="button"
        accessibilityLabel={title}
        disabled={busy}
        onPress={onPress}
        style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && rowHighlight(colors)]}
      >
        <Icon name={icon} size={22} color={colors.primary} />
        <View style={styles.words}>
          <RowText variant="md" weight="semiBold">
            {title}
          </RowText>
          <RowText tone="neutral" numberOfLines={2}>
            {description}
          </RowText>
        </View>
        {busy ? (
          <ActivityIndicator size="small" color={colors.primary} accessibilityLabel="Working" />
        ) : (
          <Icon name="chevron-forward" size={16} color={colors.neutral} />
        )}
      </Pressable>
      {last ? null : <Rule />}
    </>
  );
}

/**
 * The negative offset draws the focus outline inside the row, where a parent that clips its
 * overflow cannot cut it off.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    outlineOffset: -3,
  },
  words: { flex: 1 },
});
