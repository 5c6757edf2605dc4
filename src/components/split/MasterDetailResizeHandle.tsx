/*
 * Turns drags, double taps, arrow keys and accessibility actions into a new share of the width for
 * the list. The share itself belongs to the parent: moveTo clamps what is asked for and reports it
 * through onShareChange, and onShareCommit follows once the change is final. A drag runs from
 * onGrant through onMove to onRelease or onTerminate, and the drag ref carries its start and its
 * latest share between them.
 */
import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { allowTextSelection } from '@/platform/screen/text-selection';
import { useThemeColor } from '@/theme/theme-store';
import { clampMasterShare, DEFAULT_MASTER_SHARE, SPLIT_RESIZE_HIT_WIDTH, usableWidth } from './split-share';

const DOUBLE_TAP_MS = 350;
const TAP_DISTANCE = 4;
const KEY_STEP = 0.05;
const KEYS: Record<string, number> = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP };

export interface MasterDetailResizeHandleProps {
  share: number;
  splitWidth: number;
  /** While it is dragged. */
  onShareChange: (share: number) => void;
  /** When a drag has ended. */
  onShareCommit: (share: number) => void;
}

/** The divider between list and detail. */
export function MasterDetailResizeHandle(props: MasterDetailResizeHandleProps) {
  const { share, splitWidth, onShareChange, onShareCommit } = props;
  const colors = useThemeColor();
  const [isDragged, setIsDragged] = useState(false);
  const [isHovered, setIsHovered] = useState(false);
  // A ref, so that a release reads the share of the last move even if the parent hasn't rendered
  // with it yet.
  const drag = useRef({ startX: 0, startShare: share, share });
  const lastReleaseAt = useRef(0);

  const moveTo = (next: number) => {
    const held = clampMasterShare(next, splitWidth);
    drag.current.share = held;
    onShareChange(held);
    return held;
  };
  const onGrant = ({ nativeEvent: { pageX } }: GestureResponderEvent) => {
    drag.current = { startX: pageX, startShare: share, share };
    setIsDragged(true);
    allowTextSelection(false);
  };
  const onMove = ({ nativeEvent: { pageX } }: GestureResponderEvent) => {
    const { startX, startShare } = drag.current;
    // Measured from the start of the drag, not from the last move, so clamping adds no drift: with
    // 1000 usable and a start of 0.5, going 100 to the right asks for 0.6.
    moveTo(startShare + (pageX - startX) / usableWidth(splitWidth));
  };
  // Both ways out of a drag need this: without it the bar would stay lit and text selection
  // switched off.
  const end = () => {
    setIsDragged(false);
    allowTextSelection(true);
  };
  const onRelease = ({ nativeEvent: { pageX } }: GestureResponderEvent) => {
    end();
    const now = Date.now();
    const isTap = Math.abs(pageX - drag.current.startX) < TAP_DISTANCE;
    if (isTap && now - lastReleaseAt.current < DOUBLE_TAP_MS) {
      // Set to zero so that a third quick tap starts a new pair instead of resetting again.
      lastReleaseAt.current = 0;
      onShareCommit(moveTo(DEFAULT_MASTER_SHARE));
      return;
    }
    lastReleaseAt.current = now;
    onShareCommit(drag.current.share);
  };
  // When the gesture is taken away, the share stays where the last move left it and is committed
  // as on a release.
  const onTerminate = () => {
    end();
    onShareCommit(drag.current.share);
  };

  const step = (by: number) => onShareCommit(moveTo(share + by));
  // Known to browsers only.
  const keyboard = {
    onKeyDown: (event: { key: string; preventDefault(): void }) => {
      const by = KEYS[event.key];
      // Other keys keep what they do in the browser; only the two arrows are held back from it.
      if (!by) return;
      event.preventDefault();
      step(by);
    },
  };
  const percent = Math.round(share * 100);
  return (
    <View
      {...keyboard}
      role="slider"
      accessible
      focusable
      tabIndex={0}
      accessibilityLabel="Resize list and detail"
      accessibilityHint="Drag to set the list and detail widths. Double-click to reset to half and half."
      aria-valuemin={25}
      aria-valuemax={75}
      aria-valuenow={percent}
      accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
      onAccessibilityAction={({ nativeEvent }) => step(nativeEvent.actionName === 'increment' ? KEY_STEP : -KEY_STEP)}
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
      onStartShouldSetResponder={() => true}
      onMoveShouldSetResponder={() => true}
      onResponderTerminationRequest={() => false}
      onResponderGrant={onGrant}
      onResponderMove={onMove}
      onResponderRelease={onRelease}
      onResponderTerminate={onTerminate}
      style={styles.strip}
    >
      <View style={[styles.bar, { backgroundColor: isDragged || isHovered ? colors.primary : colors.surfaceBorder }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  strip: {
    width: SPLIT_RESIZE_HIT_WIDTH,
    // The line is the list's edge: the rest of the strip belongs to the detail.
    alignItems: 'flex-start',
    // React Native knows two pointers only; browsers take any.
    cursor: 'col-resize' as 'pointer',
    outlineOffset: -3,
  },
  bar: { flex: 1, width: 2, borderRadius: 1 },
});
