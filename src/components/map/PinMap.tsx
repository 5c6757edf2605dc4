/*
 * Draws a map that can be dragged, pinched, zoomed by wheel, keys or buttons, and that shows pins
 * over a grid or street pictures. Two states decide what is seen: a placed view, or none while all
 * pins are fitted, and the pull of a finger that is still down. The ground and the scale follow
 * both at once, while the pins are laid out for the placed view and merely shifted by the pull.
 * Every lasting move goes through `place`, which stores the new view and clears the pull together.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type GestureResponderEvent, Image, StyleSheet, View } from 'react-native';
import Svg, { G, Line } from 'react-native-svg';
import { ARROW_MOVES, type Grip, gripOf } from '@/components/base/moving-grip';
import { AppText } from '@/components/base/Text';
import { useMeasuredSize } from '@/components/charts/ChartCard';
import { IconButton } from '@/components/kit/IconButton';
import { Hint } from '@/components/kit/Words';
import { MAP_ATTRIBUTION, MAP_TILE_URL } from '@/constants/deployment';
import {
  CLOSEST,
  centreMap,
  fitMap,
  isOnMap,
  type MapPosition,
  type MapSize,
  type MapView,
  mapScale,
  mapTiles,
  moveMap,
  zoomMap,
} from '@/lib/location/map-view';
import { followZoom } from '@/platform/screen/zoom-gestures';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { type MapPin, type MapTrail, Pins } from './Pins';

interface PinMapProps {
  /** At least one. Give the map a new key with other pins, so that it shows them all. */
  pins: readonly MapPin[];
  trails?: readonly MapTrail[];
  selectedId: string | null;
  onSelect(id: string): void;
  label: string;
  /** How much of its lower edge lies under something else, as the tab bar. */
  covered?: number;
}

/** Of a map that shows all pins: none lies under the buttons. */
const EDGES = { left: 28, right: 76, top: 52, bottom: 28 };
/**
 * In zoom steps, where one step doubles the scale, as the base 2 logarithm in `move` shows.
 */
const BUTTON_STEP = 1;
const WHEEL_STEP = 0.2;
const LONGEST_SCALE = 96;
/** A finger that presses a pin moves a little, too. */
const LEAST_MOVE = 6;
/**
 * Compared by identity in `letGo`, so resting must always be this very object and not another pair
 * of zeros.
 */
const AT_REST = { x: 0, y: 0 };

/** Places to scale, which needs no network. Where the build names a source of street pictures, they lie below. */
export function PinMap({ pins, trails = [], selectedId, onSelect, label, covered = 0 }: PinMapProps) {
  const colors = useThemeColor();
  const [size, onLayout] = useMeasuredSize();
  /** Null until somebody moves the map: then it shows all pins, whatever its size. */
  const [placed, setPlaced] = useState<MapView | null>(null);
  /** On its way under a finger. The pins are moved along as one, and drawn anew when it is let go. */
  const [pulled, setPulled] = useState(AT_REST);
  // The selection that the map has already answered to, kept to notice a change of `selectedId`
  // during render.
  const [shownId, setShownId] = useState(selectedId);
  // State and not a ref, so that the effect below runs again once the element is there.
  const [ground, setGround] = useState<View | null>(null);
  // Where the current hold began: the fingers, and the view at that moment. A ref, as changing it
  // needs no new drawing.
  const hold = useRef<{ grip: Grip; from: MapView } | null>(null);
  const positionsOf = (some: readonly MapPin[]): MapPosition[] => some.map(({ position }) => position);
  const edges = { ...EDGES, bottom: EDGES.bottom + covered };
  // `drawn` leaves out the pull and `view` includes it. Pins get `drawn`, so a drag doesn't group
  // and place them anew at each move.
  const drawn = placed ?? fitMap(positionsOf(pins), size, edges);
  const view = moveMap(drawn, pulled.x, pulled.y);

  // Both are set together: a view that includes the pull, with the pull left standing, would count
  // it twice. Null goes back to showing all pins.
  const place = (next: MapView | null) => {
    setPlaced(next);
    setPulled(AT_REST);
  };
  // Runs during render, and `shownId` is set first so that the next pass doesn't come here again.
  // The map moves only for a chosen pin that is out of sight; clearing the selection leaves it
  // where it is.
  if (shownId !== selectedId) {
    setShownId(selectedId);
    const chosen = pins.find(({ id }) => id === selectedId);
    if (chosen && !isOnMap(chosen.position, drawn, size, TOUCH_TARGET / 2)) place(centreMap(drawn, chosen.position));
  }

  const zoom = (steps: number) => place(zoomMap(view, steps));
  // An effect event reads the latest `view`, so the listener needn't be attached again after each
  // move.
  const onTurn = useEffectEvent((direction: 'in' | 'out') => zoom(direction === 'in' ? WHEEL_STEP : -WHEEL_STEP));
  useEffect(() => followZoom(ground, onTurn), [ground]);

  const take = (event: GestureResponderEvent) => {
    hold.current = { grip: gripOf(event), from: view };
  };
  // Measures from the start of the hold and not from the last event, so small errors don't add up.
  // One finger only changes the pull; two or more place a new view each time.
  const move = (event: GestureResponderEvent) => {
    const grip = gripOf(event);
    // One finger more or less is a new hold: the map mustn't jump.
    if (hold.current?.grip.fingers !== grip.fingers) {
      // Settles the pull so far, and `take` then starts from the same `view`, so that the picture
      // stays put when a finger comes or goes.
      place(view);
      return take(event);
    }
    const { grip: first, from } = hold.current;
    const [across, down] = [grip.x - first.x, grip.y - first.y];
    // Fingers twice as far apart give log2(2) = 1 step, half as far -1. A ratio of 0 or NaN falls
    // back to 1, which is no zoom.
    if (grip.fingers > 1) place(moveMap(zoomMap(from, Math.log2(grip.spread / first.spread || 1)), across, down));
    else setPulled({ x: across, y: down });
  };
  // Decides whether the map takes the touch over from a pin. 3 across and 4 down is a distance of
  // 5 and stays a press; 5 and 5 is about 7.1 and becomes a drag.
  const hasMoved = (event: GestureResponderEvent) => {
    const { grip } = hold.current ?? {};
    const now = gripOf(event);
    return grip !== undefined && (now.fingers > 1 || Math.hypot(now.x - grip.x, now.y - grip.y) > LEAST_MOVE);
  };
  // A mere tap has no pull and must not place anything, or the map would stop fitting all pins by
  // itself. After a pinch the view is placed already.
  const letGo = () => {
    if (pulled !== AT_REST) place(view);
  };
  const keyboard = {
    onKeyDown: (event: { key: string; preventDefault(): void }) => {
      const by = ARROW_MOVES[event.key];
      if (by) place(moveMap(view, ...by));
      else if (event.key === '+' || event.key === '-') zoom(event.key === '+' ? BUTTON_STEP : -BUTTON_STEP);
      else return;
      // Reached only for keys that the map has used, so Tab and the rest keep their usual effect.
      event.preventDefault();
    },
  };

  // Before the first layout the width is 0, and nothing that depends on the size is drawn.
  const isMeasured = size.width > 0;
  return (
    <View
      ref={setGround}
      onLayout={onLayout}
      onStartShouldSetResponderCapture={(event) => {
        // Notes the start even when the touch lands on a pin, as `hasMoved` compares with it.
        // Returning false leaves the press to the pin.
        take(event);
        return false;
      }}
      onStartShouldSetResponder={() => true}
      onMoveShouldSetResponder={hasMoved}
      onResponderTerminationRequest={() => false}
      onResponderGrant={take}
      onResponderMove={move}
      onResponderRelease={letGo}
      onResponderTerminate={letGo}
      style={[styles.map, { backgroundColor: colors.backgroundSoft }]}
    >
      {isMeasured ? <Ground view={view} size={size} /> : null}
      <View
        {...keyboard}
        role="img"
        accessibilityLabel={`${label}. Move it with the arrow keys, and zoom with + and -.`}
        tabIndex={0}
        style={styles.handle}
      />
      {isMeasured ? (
        <View style={[styles.pins, { transform: [{ translateX: pulled.x }, { translateY: pulled.y }] }]}>
          <Pins
            {...{ pins, trails, size, selectedId, onSelect }}
            view={drawn}
            onPart={(together) => {
              // Fits the group that was pressed. Should that be no closer than now, say 11.5
              // against 12, it goes one step in to 13 instead, up to `CLOSEST`, so a press always
              // aims closer until that limit.
              const closer = fitMap(positionsOf(together), size, edges);
              place(
                closer.zoom > drawn.zoom ? closer : { ...closer, zoom: Math.min(CLOSEST, drawn.zoom + BUTTON_STEP) },
              );
            }}
          />
        </View>
      ) : null}
      {isMeasured ? <Scale view={view} bottom={12 + covered} /> : null}
      {MAP_TILE_URL && MAP_ATTRIBUTION ? (
        <Hint style={[styles.source, { bottom: covered, backgroundColor: colors.surface }]}>{MAP_ATTRIBUTION}</Hint>
      ) : null}
      <View style={[styles.buttons, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
        <IconButton icon="add" label="Zoom in" disabled={view.zoom >= CLOSEST} onPress={() => zoom(BUTTON_STEP)} />
        <IconButton icon="remove" label="Zoom out" onPress={() => zoom(-BUTTON_STEP)} />
        <IconButton icon="scan-outline" label="Show all" disabled={!placed} onPress={() => place(null)} />
      </View>
    </View>
  );
}

/** The streets, over a grid that shows how an empty ground has moved: without a network there may be no pictures. */
function Ground({ view, size }: { view: MapView; size: MapSize }) {
  const stroke = useThemeColor().surfaceBorder;
  // Without a source the addresses are never loaded, but still serve as a distinct key for each
  // square of the grid.
  const tiles = mapTiles(MAP_TILE_URL || '{x} {y}', view, size);
  return (
    <>
      <Svg width={size.width} height={size.height} style={styles.tile} aria-hidden>
        {tiles.map(({ url, left, top, size: side }) => (
          <G key={url}>
            <Line x1={left} x2={left + side} y1={top} y2={top} stroke={stroke} />
            <Line x1={left} x2={left} y1={top} y2={top + side} stroke={stroke} />
          </G>
        ))}
      </Svg>
      {(MAP_TILE_URL ? tiles : []).map(({ url, left, top, size: side }) => (
        <Image
          key={url}
          source={{ uri: url }}
          accessible={false}
          style={[styles.tile, { left, top, width: side, height: side }]}
        />
      ))}
    </>
  );
}

function Scale({ view, bottom }: { view: MapView; bottom: number }) {
  const colors = useThemeColor();
  // The constant is the limit handed over for the bar; label and width come back as a pair and
  // belong together.
  const { label, width } = mapScale(view, LONGEST_SCALE);
  return (
    <View style={[styles.scale, { bottom, backgroundColor: colors.surface }]}>
      <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
        {label}
      </AppText>
      <View style={[styles.bar, { width, borderColor: colors.neutralStrong }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  map: { flex: 1, minHeight: 0, overflow: 'hidden', cursor: 'move' as 'pointer' },
  tile: { position: 'absolute' },
  // Over the ground, so that its ring is seen, and under the pins.
  handle: { ...StyleSheet.absoluteFill, outlineOffset: -3 },
  pins: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  scale: {
    position: 'absolute',
    left: 12,
    paddingHorizontal: 8,
    paddingBottom: 6,
    borderRadius: KIT_RADIUS.control,
    pointerEvents: 'none',
  },
  bar: { height: 6, borderWidth: 2, borderTopWidth: 0 },
  source: { position: 'absolute', right: 0, paddingHorizontal: 6 },
  buttons: { position: 'absolute', top: 12, right: 12, borderWidth: 1, borderRadius: KIT_RADIUS.control },
});
