import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Path, Polyline, Text as SvgText } from 'react-native-svg';
import { Pressable } from '@/components/base/Pressable';
import { canPart, groupPins, type MapPosition, type MapSize, type MapView, placeOnMap } from '@/lib/location/map-view';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

export interface MapPin {
  id: string;
  position: MapPosition;
  /** One to three letters or digits. */
  text: string;
  color: string;
  /** What its text is written in. */
  textColor: string;
  spoken: string;
}

/** The way from one place to the next. */
export interface MapTrail {
  id: string;
  color: string;
  positions: readonly MapPosition[];
}

interface PinsProps {
  pins: readonly MapPin[];
  trails: readonly MapTrail[];
  view: MapView;
  size: MapSize;
  selectedId: string | null;
  onSelect(id: string): void;
  /** These share a place on the map, but not on a closer one. */
  onPart(pins: readonly MapPin[]): void;
}

/** Of a pin's round head, whose middle is `PIN_HEIGHT` above the place. */
const PIN_RADIUS = 13;
const PIN_HEIGHT = 20;
const PIN_OUTLINE = `M0,0 C-3,-6 -${PIN_RADIUS},-10 -${PIN_RADIUS},-${PIN_HEIGHT} A${PIN_RADIUS},${PIN_RADIUS} 0 1 1 ${PIN_RADIUS},-${PIN_HEIGHT} C${PIN_RADIUS},-10 3,-6 0,0 Z`;
const CHOSEN_SCALE = 1.35;
const NEAR = 2 * PIN_RADIUS;

/** Where several lie on each other, a press takes them apart or, at one and the same place, goes from one to the next. */
export function Pins({ pins, trails, view, size, selectedId, onSelect, onPart }: PinsProps) {
  const groups = groupPins(pins, { zoom: view.zoom, distance: NEAR, firstId: selectedId })
    .map((group) => ({ ...group, place: placeOnMap(group.lead.position, view, size) }))
    // The northern ones first, so that a pin's head covers no other's.
    .sort((a, b) => Number(a.lead.id === selectedId) - Number(b.lead.id === selectedId) || a.place.top - b.place.top);
  const press = ({ lead, pins: together }: (typeof groups)[number]) => {
    if (canPart(together, { zoom: view.zoom, distance: NEAR })) return onPart(together);
    const next = lead.id === selectedId ? together[(together.indexOf(lead) + 1) % together.length] : lead;
    onSelect((next ?? lead).id);
  };
  return (
    <>
      {trails.length > 0 ? (
        <View style={styles.trails}>
          <Svg width={size.width} height={size.height} style={styles.uncut} aria-hidden>
            {trails.map(({ id, color, positions }) => (
              <Polyline
                key={id}
                points={positions.map((position) => Object.values(placeOnMap(position, view, size)).join()).join(' ')}
                fill="none"
                stroke={color}
                strokeWidth={2}
                strokeDasharray="2 5"
                strokeLinecap="round"
              />
            ))}
          </Svg>
        </View>
      ) : null}
      {groups.map((group) => (
        <Pin
          key={group.lead.id}
          {...group.lead}
          {...group.place}
          more={group.pins.length - 1}
          isChosen={group.lead.id === selectedId}
          onPress={() => press(group)}
        />
      ))}
    </>
  );
}

interface PinProps extends MapPin {
  left: number;
  top: number;
  /** Behind it. */
  more: number;
  isChosen: boolean;
  onPress(): void;
}

/** Its point is in the middle of the lower edge. */
function Pin({ left, top, more, isChosen, spoken, onPress, ...look }: PinProps) {
  const side = TOUCH_TARGET * (isChosen ? CHOSEN_SCALE : 1);
  return (
    <Pressable
      role="button"
      // The list beside the map is the keyboard's way to a pin.
      tabIndex={-1}
      accessibilityLabel={more > 0 ? `${spoken}, and ${more} more here` : spoken}
      accessibilityState={{ selected: isChosen }}
      onPress={onPress}
      style={[styles.pin, { left: left - side / 2, top: top - side }]}
    >
      <Svg width={side} height={side} viewBox={`${-TOUCH_TARGET / 2} ${-TOUCH_TARGET} ${TOUCH_TARGET} ${TOUCH_TARGET}`}>
        <PinDrawing {...look} more={more} />
      </Svg>
    </Pressable>
  );
}

function PinDrawing({ text, color, textColor, more }: Pick<PinProps, 'text' | 'color' | 'textColor' | 'more'>) {
  const colors = useThemeColor();
  const moreText = `+${more}`;
  return (
    <>
      <Path d={PIN_OUTLINE} fill={color} stroke={colors.surface} strokeWidth={1.5} />
      <SvgText
        y={4 - PIN_HEIGHT}
        textAnchor="middle"
        fontSize={text.length > 2 ? 10 : 12}
        fontFamily={FONT_WEIGHT.bold}
        fill={textColor}
      >
        {text}
      </SvgText>
      {more > 0 ? (
        <>
          <Circle cx={PIN_RADIUS} cy={-PIN_HEIGHT - 11} r={8} fill={colors.surface} stroke={color} />
          <SvgText
            x={PIN_RADIUS}
            y={-PIN_HEIGHT - 8}
            textAnchor="middle"
            fontSize={more > 9 ? 8 : 9}
            fontFamily={FONT_WEIGHT.bold}
            fill={colors.neutralStrong}
          >
            {moreText}
          </SvgText>
        </>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  trails: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  // While the map is pulled, what lay outside of it comes in.
  uncut: { overflow: 'visible' },
  pin: { position: 'absolute' },
});
