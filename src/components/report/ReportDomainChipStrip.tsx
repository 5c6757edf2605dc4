/*
 * Puts its children in one centred row that scrolls sideways, announced as a group under the given
 * label.
 */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { FOCUS_ROOM } from '@/theme/interaction';
import { HorizontalCarouselScrollView } from './HorizontalCarouselScrollView';

/** One line of chips, which scrolls sideways where it doesn't fit. */
export function ReportDomainChipStrip({
  children,
  accessibilityLabel,
}: {
  children: ReactNode;
  accessibilityLabel: string;
}) {
  return (
    <HorizontalCarouselScrollView
      role="group"
      aria-label={accessibilityLabel}
      style={styles.strip}
      contentContainerStyle={styles.row}
    >
      {children}
    </HorizontalCarouselScrollView>
  );
}

/**
 * The negative margin cancels the row's left padding, so the first chip keeps to the strip's own
 * left edge; paddingRight overrides the general padding on its side.
 */
const styles = StyleSheet.create({
  strip: { marginLeft: -FOCUS_ROOM },
  row: { alignItems: 'center', gap: 8, padding: FOCUS_ROOM, paddingRight: 16 },
});
