/*
 * Draws a pin for the visit's geofence badge and, on a press, has its meaning shown in words for a
 * moment. The pin doesn't draw those words: it measures its place in the window and reports it
 * through onHintAnchor, and null when the hint should go. Whoever renders both holds that anchor,
 * passes it to VisitGeofenceHintOverlay and tells the pin through hintOpen whether the hint is up.
 * A second press, the timer, unmounting and the hardware Back button end it.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { BackHandler, Platform, StyleSheet, useWindowDimensions, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { GEOFENCE_PIN_HINT, type GeofenceBadge } from '@/lib/field/geofence';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

// Whether the visit began at the shop, at a glance; in words when it is pressed. A mouse that rests on it gets the words
// that every icon has.

const HINT_MS = 2200;

/**
 * Drawn in a box of 24 by 24. The round head has its centre at 12, 9.2 and a radius of 7.2; the
 * glyphs are placed round the same point.
 */
const PIN = 'M12 2C8.02 2 4.8 5.22 4.8 9.2C4.8 14.6 12 21.6 12 21.6C12 21.6 19.2 14.6 19.2 9.2C19.2 5.22 15.98 2 12 2Z';

/**
 * Two half arcs, since a single arc that ends where it starts draws nothing. Radius 4.85 starts at
 * x 7.15, goes 9.7 to the right and 9.7 back.
 */
const circle = (radius: number) =>
  `M${12 - radius} 9.2a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0Z`;

/** A plus sign round the head's centre, turned by 45 degrees. */
function crossPath(): string {
  // Half a bar's thickness and the length of an arm from the centre: each bar is 2.35 thick and
  // 8.3 long.
  const [half, arm] = [1.175, 4.15];
  // The twelve corners as x, y pairs relative to the centre, in order round the outline; another
  // order would make the lines cross.
  const corners = [
    ...[-half, -arm, half, -arm, half, -half, arm, -half, arm, half, half, half],
    ...[half, arm, -half, arm, -half, half, -arm, half, -arm, -half, -half, -half],
  ];
  const points: string[] = [];
  for (let at = 0; at < corners.length; at += 2) {
    const [x = 0, y = 0] = [corners[at], corners[at + 1]];
    // Turns the corner and moves it to the head's centre. The first one, -1.175, -4.15, becomes
    // "14.10 5.43".
    points.push(`${(12 + (x - y) * Math.SQRT1_2).toFixed(2)} ${(9.2 + (x + y) * Math.SQRT1_2).toFixed(2)}`);
  }
  return `M${points.join('L')}Z`;
}

/**
 * Joined to the pin in one path with the evenodd rule, a glyph becomes a hole in the head. The
 * second circle of on_site lies inside the first and is filled again, which gives a dot in a ring.
 */
const GLYPHS: Readonly<Record<GeofenceBadge, string>> = {
  on_site: `${circle(4.85)}${circle(2.45)}`,
  away: 'M8.3 8.1H15.7A1.1 1.1 0 0 1 15.7 10.3H8.3A1.1 1.1 0 0 1 8.3 8.1Z',
  inaccurate: crossPath(),
};

/**
 * The words and the pin's place in window coordinates, which the overlay converts to its own.
 */
export interface HintAnchor {
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

interface VisitGeofencePinProps {
  badge: GeofenceBadge;
  /**
   * Decides what the next press does: hide when true, show when false.
   */
  hintOpen?: boolean;
  onHintAnchor?(anchor: HintAnchor | null): void;
}

export function VisitGeofencePin({ badge, hintOpen = false, onHintAnchor }: VisitGeofencePinProps) {
  const colors = useThemeColor();
  const pin = useRef<View>(null);
  // Only the newest showing may report where it stands, or end itself.
  const generation = useRef(0);
  const timer = useRef<ReturnType<typeof setTimeout> | undefined>(undefined);
  const text = GEOFENCE_PIN_HINT[badge];

  function hide() {
    clearTimeout(timer.current);
    // Outdates a measurement still under way, which would otherwise bring the hint back after it
    // was hidden.
    generation.current += 1;
    onHintAnchor?.(null);
  }

  function show() {
    // Without this, the timer of an earlier press could cut the new showing short.
    clearTimeout(timer.current);
    generation.current += 1;
    const own = generation.current;
    // The answer comes by callback, perhaps after another press or after unmounting, hence the
    // check of own. Numbers that aren't finite are dropped, as no place could be reckoned from
    // them.
    pin.current?.measureInWindow((x, y, width, height) => {
      if (own === generation.current && [x, y, width, height].every(Number.isFinite))
        onHintAnchor?.({ text, x, y, width, height });
    });
    timer.current = setTimeout(() => own === generation.current && onHintAnchor?.(null), HINT_MS);
  }

  // An effect event, so that the cleanup at unmounting reaches the latest onHintAnchor although
  // the effect runs only once.
  const leave = useEffectEvent(hide);
  useEffect(() => () => leave(), []);

  return (
    <Pressable
      ref={pin}
      role="button"
      accessibilityLabel={text}
      hitSlop={8}
      onPress={() => (hintOpen ? hide() : show())}
      style={styles.pin}
    >
      <Svg width={22} height={22} viewBox="0 0 24 24">
        <Path d={PIN + GLYPHS[badge]} fillRule="evenodd" fill={badge === 'on_site' ? colors.success : colors.warning} />
      </Svg>
    </Pressable>
  );
}

const EDGE = 12;

interface VisitGeofenceHintOverlayProps {
  anchor: HintAnchor | null;
  onDismiss(): void;
}

export function VisitGeofenceHintOverlay({ anchor, onDismiss }: VisitGeofenceHintOverlayProps) {
  return anchor ? <Hint anchor={anchor} onDismiss={onDismiss} /> : null;
}

/** Over the whole screen, and taking no touches: a dialog's layer would swallow the next one. */
function Hint({ anchor, onDismiss }: VisitGeofenceHintOverlayProps & { anchor: HintAnchor }) {
  const colors = useThemeColor();
  const window = useWindowDimensions();
  const layer = useRef<View>(null);
  // Where the layer itself begins in the window. The hint is positioned within the layer, so this
  // is subtracted: with the layer at y 56, a hint meant for 100 gets top 44.
  const [corner, setCorner] = useState({ x: 0, y: 0 });
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    // A browser's Back is for pages.
    if (Platform.OS === 'web') return;
    const back = BackHandler.addEventListener('hardwareBackPress', () => {
      dismiss();
      // Marks the press as handled, so Back closes the hint and doesn't also leave the screen.
      return true;
    });
    return () => back.remove();
  }, []);
  // Reckoned from the length of the text, not measured: 20 characters give 168 + 20 = 188.
  const width = Math.ceil(anchor.text.length * 8.4) + 20;
  // Lines up the right edges of hint and pin, then keeps 12 from the window's sides. For a hint of
  // 188 in a window of 390, a pin 28 wide at x 340 gives 180; at x 40 it would be -120, so 12 is
  // used.
  const left = Math.max(EDGE, Math.min(anchor.x + anchor.width - width, window.width - width - EDGE));
  const top = anchor.y + anchor.height + 8;
  const place = { left: left - corner.x, top: top - corner.y, width, backgroundColor: colors.neutralStrong };
  return (
    <View
      ref={layer}
      onLayout={() => layer.current?.measureInWindow((x, y) => setCorner({ x, y }))}
      style={[StyleSheet.absoluteFill, styles.layer]}
    >
      <View style={[styles.hint, place]}>
        <Text numberOfLines={1} style={[styles.text, { color: colors.backgroundStrong }]}>
          {anchor.text}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  pin: { width: 28, height: 28, alignItems: 'center', justifyContent: 'center' },
  layer: { pointerEvents: 'none' },
  hint: { position: 'absolute', height: 28, borderRadius: 8, alignItems: 'center', justifyContent: 'center' },
  text: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
});
