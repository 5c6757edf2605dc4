import type { Ref } from 'react';
import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';

export interface HorizontalCarouselScrollViewProps extends ScrollViewProps {
  ref?: Ref<ScrollView>;
}

/** A row of chips or cards that is wider than the window: as high as what is in it, and it never stretches the page. */
export function HorizontalCarouselScrollView({
  showsHorizontalScrollIndicator = false,
  style,
  ...props
}: HorizontalCarouselScrollViewProps) {
  return (
    <ScrollView
      {...props}
      horizontal
      nestedScrollEnabled
      showsHorizontalScrollIndicator={showsHorizontalScrollIndicator}
      style={[styles.row, style]}
    />
  );
}

const styles = StyleSheet.create({ row: { flexGrow: 0, flexShrink: 0 } });
