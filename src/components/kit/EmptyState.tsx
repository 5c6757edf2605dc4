/*
 * Fills an empty place with an icon tile, a title and, where they apply, a description and one
 * button. The window size decides whether the description is passed through, and the theme gives
 * the colours.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { pageContextCopy, useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Button } from './Button';

export interface EmptyStateProps {
  icon?: IconName;
  title: string;
  /** Shown only on windows wider than a phone. */
  description?: string;
  /**
   * The button needs both this label and the handler: with only one of them, none is drawn.
   */
  actionLabel?: string;
  onAction?: () => void;
  style?: StyleProp<ViewStyle>;
}

export function EmptyState({
  icon = 'file-tray-outline',
  title,
  description,
  actionLabel,
  onAction,
  style,
}: EmptyStateProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  // The second argument is false on a phone. The text element is left out when no copy comes back,
  // so the column has no extra gap where it would stand.
  const copy = pageContextCopy(description, !isMobile);
  return (
    <View style={[styles.column, style]}>
      <View style={[styles.tile, { backgroundColor: colors.primarySoft }]}>
        <Icon name={icon} size={28} color={colors.primary} />
      </View>
      <Text style={[styles.title, { color: colors.neutralStrong }]}>{title}</Text>
      {copy ? <Text style={[styles.description, { color: colors.neutral }]}>{copy}</Text> : null}
      {actionLabel && onAction ? <Button size="sm" title={actionLabel} onPress={onAction} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: 32, paddingVertical: 28, gap: 8 },
  tile: { width: 56, height: 56, borderRadius: 16, alignItems: 'center', justifyContent: 'center', marginBottom: 4 },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700', textAlign: 'center' },
  description: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 18, textAlign: 'center', maxWidth: 280 },
});
