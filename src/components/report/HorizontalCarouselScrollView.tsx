import { type Ref, useState } from 'react';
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
  const [room, setRoom] = useState(0);
  const [needed, setNeeded] = useState(0);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      // The arrow keys bring in what is cut off, also where nothing in the row takes the focus.
      tabIndex={needed > room + 1 ? 0 : undefined}
      {...props}
      onLayout={(event) => {
        setRoom(event.nativeEvent.layout.width);
        props.onLayout?.(event);
      }}
      onContentSizeChange={(width, height) => {
        setNeeded(width);
        props.onContentSizeChange?.(width, height);
      }}
      horizontal
      nestedScrollEnabled
      showsHorizontalScrollIndicator={showsHorizontalScrollIndicator}
      style={[styles.row, style]}
    />
  );
}

const styles = StyleSheet.create({ row: { flexGrow: 0, flexShrink: 0 } });
