/*
 * A bar that changes the width of the field pane by dragging, by arrow keys or by a double tap. A
 * drag remembers where it began, and each move works out the width from there and reports it
 * through onPaneWidth. The width itself is held by the parent and comes back as paneWidth.
 */
import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import {
  clampPivotPaneWidth,
  PIVOT_PANE_DEFAULT_WIDTH,
  PIVOT_PANE_MAX_WIDTH,
  PIVOT_PANE_MIN_WIDTH,
} from '@/lib/reports/merchant/pivot/fields';
import { allowTextSelection } from '@/platform/screen/text-selection';
import { useThemeColor } from '@/theme/theme-store';

interface PivotPaneResizeHandleProps {
  paneWidth: number;
  frameWidth: number;
  onPaneWidth(width: number): void;
}

/**
 * Moving less than this sideways between press and release still counts as a tap.
 */
const TAP_DISTANCE = 4;
const DOUBLE_TAP_MS = 350;
/**
 * The change in width for one press of a key; keys not listed here are left to the browser.
 */
const KEYS: Record<string, number> = { ArrowLeft: -24, ArrowRight: 24 };

/** Between the fields and the table. A double tap gives the fields their usual width again. */
export function PivotPaneResizeHandle({ paneWidth, frameWidth, onPaneWidth }: PivotPaneResizeHandleProps) {
  const colors = useThemeColor();
  const [isDragged, setIsDragged] = useState(false);
  // Kept in a ref, since moving needs no render for it. Begun at x 500 with a width of 300, a
  // pointer at 540 gives 300 + 540 - 500 = 340. Adding step by step instead would lose the way
  // once the clamp had cut a step.
  const drag = useRef({ startX: 0, startWidth: 0 });
  const lastReleaseAt = useRef(0);

  const widen = (width: number) => onPaneWidth(clampPivotPaneWidth({ width, frameWidth }));
  // Dragging would otherwise select the text it passes over. Release and termination must both end
  // the hold, or text would stay unselectable.
  const hold = (isHeld: boolean) => {
    setIsDragged(isHeld);
    allowTextSelection(!isHeld);
  };
  const onGrant = ({ nativeEvent: { pageX } }: GestureResponderEvent) => {
    drag.current = { startX: pageX, startWidth: paneWidth };
    hold(true);
  };
  const onRelease = ({ nativeEvent: { pageX } }: GestureResponderEvent) => {
    hold(false);
    const now = Date.now();
    const isTap = Math.abs(pageX - drag.current.startX) < TAP_DISTANCE;
    const isSecond = isTap && now - lastReleaseAt.current < DOUBLE_TAP_MS;
    // After a double tap the time goes back to 0, so a quick third tap begins a new pair. Of taps
    // at 0, 200 and 300 ms only the second resets the width.
    lastReleaseAt.current = isSecond ? 0 : now;
    if (isSecond) onPaneWidth(PIVOT_PANE_DEFAULT_WIDTH);
  };
  // Known to browsers only.
  const keyboard = {
    onKeyDown: (event: { key: string; preventDefault(): void }) => {
      const by = KEYS[event.key];
      if (!by) return;
      event.preventDefault();
      widen(paneWidth + by);
    },
  };
  return (
    <View
      {...keyboard}
      role="slider"
      tabIndex={0}
      accessibilityLabel="Resize field pane"
      accessibilityHint="Drag to widen or narrow the field list"
      aria-valuemin={PIVOT_PANE_MIN_WIDTH}
      aria-valuemax={PIVOT_PANE_MAX_WIDTH}
      aria-valuenow={Math.round(paneWidth)}
      onStartShouldSetResponder={() => true}
      onMoveShouldSetResponder={() => true}
      onResponderGrant={onGrant}
      onResponderMove={({ nativeEvent: { pageX } }) => widen(drag.current.startWidth + pageX - drag.current.startX)}
      onResponderRelease={onRelease}
      onResponderTerminate={() => hold(false)}
      style={styles.handle}
    >
      <View style={[styles.bar, { backgroundColor: isDragged ? colors.primary : colors.surfaceBorder }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  handle: { width: 10, alignItems: 'center', cursor: 'col-resize' as 'pointer' },
  bar: { width: 2, flex: 1 },
});
