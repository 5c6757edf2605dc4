/*
 * Draws two decorative pictures as SVG, hidden from screen readers. Each is laid out on a fixed
 * grid and scaled through its viewBox, so the coordinates stay the same at any size. Shapes are
 * painted in the order they are written, and later ones cover earlier ones.
 */
import { type StyleProp, View, type ViewStyle } from 'react-native';
import Svg, { Circle, ClipPath, Defs, Ellipse, G, Line, Path, Rect } from 'react-native-svg';

// Small drawings with colours of their own, the same on light and dark devices.

const MAP = {
  ground: '#FEF3C7',
  blocks: ['#E0F2FE', '#DCFCE7', '#FCE7F3', '#E0E7FF'],
  road: '#FFFFFF',
  middle: '#FBBF24',
  pin: '#16A34A',
  shadow: '#1F2430',
} as const;

/** A piece of a street map with a pin on the crossing, on a grid of 64 units. */
export function StoreCardMapThumbnail({ size = 64, style }: { size?: number; style?: StyleProp<ViewStyle> }) {
  // Taken by position, so reordering the blocks moves the colours. The blocks span 3 to 25 and 39
  // to 61, which leaves a gap of 14 centred on 32 for the roads of width 9. The pin's tip is at
  // 35.5, just above the centre of its shadow at 36, and its head and white dot share the centre
  // 20.8.
  const [northWest, northEast, southWest, southEast] = MAP.blocks;
  return (
    <View aria-hidden style={[{ width: size, height: size, borderRadius: 16, overflow: 'hidden' }, style]}>
      <Svg width={size} height={size} viewBox="0 0 64 64">
        <Rect width={64} height={64} fill={MAP.ground} />
        <Rect x={3} y={3} width={22} height={22} rx={3} fill={northWest} />
        <Rect x={39} y={3} width={22} height={22} rx={3} fill={northEast} />
        <Rect x={3} y={39} width={22} height={22} rx={3} fill={southWest} />
        <Rect x={39} y={39} width={22} height={22} rx={3} fill={southEast} />
        <G stroke={MAP.road}>
          <Line x1={0} y1={0} x2={32} y2={32} strokeWidth={4} />
          <Line x1={64} y1={0} x2={32} y2={32} strokeWidth={4} />
          <Line x1={32} y1={0} x2={32} y2={64} strokeWidth={9} />
          <Line x1={0} y1={32} x2={64} y2={32} strokeWidth={9} />
        </G>
        <G stroke={MAP.middle} strokeWidth={0.8} strokeDasharray="3 3" strokeOpacity={0.5}>
          <Line x1={32} y1={0} x2={32} y2={64} />
          <Line x1={0} y1={32} x2={64} y2={32} />
        </G>
        <Ellipse cx={32} cy={36} rx={6} ry={2} fill={MAP.shadow} fillOpacity={0.18} />
        <Path d="M32 35.5c-5-6.4-8.5-10-8.5-14.7a8.5 8.5 0 0 1 17 0c0 4.7-3.5 8.3-8.5 14.7Z" fill={MAP.pin} />
        <Circle cx={32} cy={20.8} r={3.2} fill={MAP.road} />
      </Svg>
    </View>
  );
}

/**
 * The two awning colours alternate, the first on even stripes and the second on odd ones.
 */
const SHOP = { wall: '#EFF6FF', awning: ['#1D4ED8', '#BFDBFE'], door: '#1E3A8A', glass: '#DBEAFE', ground: '#CBD5E1' };
/**
 * Eight stripes of 17 make 136, exactly the awning's lower edge from 12 to 148. Another count or
 * width would leave a gap or be cut off.
 */
const STRIPES = [0, 1, 2, 3, 4, 5, 6, 7];

/** A shop front, for a page that has nothing to show yet. */
export function StorefrontHeroIllustration({ width = 160, style }: { width?: number; style?: StyleProp<ViewStyle> }) {
  // The height is 0.7 of the width because the grid is 160 by 112; the default gives 160 by 112.
  // The stripes are plain upright rectangles, and the clip path gives them the awning's slanted
  // sides.
  return (
    <View aria-hidden style={style}>
      <Svg width={width} height={width * 0.7} viewBox="0 0 160 112">
        <Defs>
          <ClipPath id="awning">
            <Path d="M22 18h116l10 28H12Z" />
          </ClipPath>
        </Defs>
        <Rect x={6} y={103} width={148} height={4} rx={2} fill={SHOP.ground} />
        <Rect x={20} y={40} width={120} height={63} fill={SHOP.wall} />
        <Rect x={30} y={58} width={58} height={30} rx={3} fill={SHOP.glass} />
        <Rect x={100} y={56} width={28} height={47} rx={3} fill={SHOP.door} />
        <Circle cx={105} cy={81} r={1.8} fill={SHOP.wall} />
        <G clipPath="url(#awning)">
          {STRIPES.map((stripe) => (
            <Rect key={stripe} x={12 + stripe * 17} y={18} width={17} height={28} fill={SHOP.awning[stripe % 2]} />
          ))}
        </G>
      </Svg>
    </View>
  );
}
