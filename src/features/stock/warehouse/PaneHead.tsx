/*
 * Draws the heading of a detail pane: a title of up to three lines, a subtitle and, where a
 * dismiss handler is given, a close button.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { useThemeColor } from '@/theme/theme-store';

interface PaneHeadProps {
  title: string;
  subtitle: string;
  /** Left out where the pane stands beside its list. */
  onDismiss?(): void;
}

/** What a detail is about. */
export function PaneHead({ title, subtitle, onDismiss }: PaneHeadProps) {
  // The handler's presence alone decides whether the button is drawn, so a caller hides it by
  // passing undefined.
  const colors = useThemeColor();
  return (
    <View style={styles.head}>
      <View style={styles.titles}>
        <RowText role="heading" aria-level={2} variant="lg" weight="bold" numberOfLines={3}>
          {title}
        </RowText>
        <RowText tone="neutral">{subtitle}</RowText>
      </View>
      {onDismiss ? (
        <Button
          variant="ghost"
          accessibilityLabel="Close"
          icon={<Icon name="close" size={20} color={colors.neutral} />}
          onPress={onDismiss}
        />
      ) : null}
    </View>
  );
}

/**
 * The titles may shrink below their natural width, so a long name wraps and doesn't push the
 * button out.
 */
const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  titles: { flex: 1, minWidth: 0, gap: 4 },
});
