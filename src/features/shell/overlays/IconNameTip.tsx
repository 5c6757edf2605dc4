/*
 * Shows the name of an icon control next to it for as long as the platform's watcher reports one,
 * and nothing on null. The watcher sets the state, placeOf turns the control's edges and the
 * window's size into a position, and an effect lifts the drawn tip above everything.
 */
import { useEffect, useRef, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { type IconName, watchIconNames } from '@/platform/screen/icon-names';
import { standAboveAll } from '@/platform/screen/top-layer';
import { useThemeColor } from '@/theme/theme-store';

const WIDEST = 240;
const GAP = 6;
/** With the gap, what a tip of one line needs below its control. */
const ROOM = 40;

/**
 * In a menu the tip stands to the right, centred on the control's height. Elsewhere it is a box
 * 240 wide, centred on the control but kept 6 inside the window.
 */
function placeOf({ place, isInMenu }: IconName, window: { width: number; height: number }) {
  const { left, right, top, bottom } = place;
  if (isInMenu) return { left: right + GAP, top, height: bottom - top, justifyContent: 'center' } as const;
  const wanted = (left + right - WIDEST) / 2;
  const most = window.width - WIDEST - GAP;
  // Near an edge the words move to the control's side of the box. In a window 1000 wide, a control
  // from 960 to 1000 wants 860 but gets 754, with the text at the end. A bottom of 500 in a height
  // of 800 puts the tip at 506; a bottom of 780 leaves no room, so it goes above, at top minus 34.
  return {
    left: Math.max(GAP, Math.min(wanted, most)),
    alignItems: wanted > most ? 'flex-end' : wanted < GAP ? 'flex-start' : 'center',
    ...(bottom + ROOM < window.height ? { top: bottom + GAP } : { top: top - ROOM + GAP }),
  } as const;
}

/** What the icon under the mouse is called. Screen readers know it from the control. */
export function IconNameTip() {
  const colors = useThemeColor();
  const window = useWindowDimensions();
  const [icon, setIcon] = useState<IconName | null>(null);
  const tip = useRef<View>(null);
  // The watcher's return value is the clean-up, and the empty list keeps one watch for the whole
  // mount.
  useEffect(() => watchIconNames(setIcon), []);
  useEffect(() => {
    if (icon) standAboveAll(tip.current);
  }, [icon]);
  if (!icon) return null;
  return (
    <View ref={tip} aria-hidden style={[styles.place, placeOf(icon, window)]}>
      <Text style={[styles.text, { backgroundColor: colors.neutralStrong, color: colors.surface }]}>{icon.name}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  place: {
    position: 'absolute',
    right: 'auto',
    bottom: 'auto',
    width: WIDEST,
    height: 'auto',
    alignItems: 'flex-start',
    overflow: 'visible',
    pointerEvents: 'none',
    zIndex: 1000,
  },
  text: {
    fontSize: 12,
    fontWeight: '500',
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 8,
    overflow: 'hidden',
  },
});
