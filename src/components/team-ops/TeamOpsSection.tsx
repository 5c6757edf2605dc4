/*
 * Frames its children as a card under a heading bar, which holds an accent stripe, the title with
 * its description and the accessory. The texts take the room that the stripe and the accessory
 * leave and may shrink, so a long title wraps instead of pushing the accessory out.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface TeamOpsSectionProps {
  title: string;
  description?: string;
  /** At the heading's end. */
  accessory?: ReactNode;
  children?: ReactNode;
}

/**
 * The title is a heading of level 2, one below the page title that TeamOpsTitle draws.
 */
export function TeamOpsSection({ title, description, accessory, children }: TeamOpsSectionProps) {
  const colors = useThemeColor();
  return (
    <View style={[styles.card, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      <View
        style={[styles.heading, { backgroundColor: colors.backgroundSoft, borderBottomColor: colors.surfaceBorder }]}
      >
        <View style={[styles.accent, { backgroundColor: colors.primary }]} />
        <View style={styles.texts}>
          <AppText role="heading" aria-level={2} weight="semiBold" style={{ color: colors.neutralStrong }}>
            {title}
          </AppText>
          {description ? <Hint>{description}</Hint> : null}
        </View>
        {accessory}
      </View>
      <View style={styles.content}>{children}</View>
    </View>
  );
}

/**
 * Hiding the overflow cuts the heading's background to the card's rounded corners.
 */
const styles = StyleSheet.create({
  card: { borderWidth: 1, borderRadius: KIT_RADIUS.control, overflow: 'hidden' },
  heading: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 48,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderBottomWidth: 1,
  },
  accent: { width: 3, height: 18, borderRadius: 2 },
  texts: { flex: 1, minWidth: 0 },
  content: { gap: 8, padding: 12 },
});
