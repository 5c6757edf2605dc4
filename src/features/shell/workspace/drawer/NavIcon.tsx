/*
 * Chooses the picture for a drawer option. A few keys have drawings of their own, built here from
 * SVG shapes; other options use their Ionicons glyph, filled when current and outlined otherwise.
 * The key is checked first, so the icon named in an option with its own drawing is ignored.
 */
import Ionicons from '@expo/vector-icons/Ionicons';
import Svg, { Circle, G, Path, Rect } from 'react-native-svg';
import { Icon, type IconName } from '@/components/base/Icon';
import type { DrawerOption } from './drawer-option';

interface DrawnProps {
  color: string;
  size?: number;
}

/**
 * Tests own properties only, so an inherited name such as 'toString' does not pass as a glyph.
 */
const isIconName = (name: string): name is IconName => Object.hasOwn(Ionicons.glyphMap, name);

/**
 * Strips the suffix first, so either form can be given: 'home-outline' as filled becomes 'home',
 * and 'home' as outline becomes 'home-outline'. If the set lacks the wanted form, the icon comes
 * back as it was.
 */
export function iconForm(icon: IconName, form: 'filled' | 'outline'): IconName {
  const filled = icon.replace(/-outline$/, '');
  const name = form === 'filled' ? filled : `${filled}-outline`;
  return isIconName(name) ? name : icon;
}

/**
 * Set on a group and inherited by its shapes; a shape's own fill or stroke overrides it.
 */
const LINE = { strokeWidth: 1.5, strokeLinecap: 'round', strokeLinejoin: 'round', fill: 'none' } as const;

function SalesNavIcon({ color, size = 20 }: DrawnProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" aria-hidden>
      <G {...LINE} stroke={color}>
        <Path d="M13.5 10h8l1 11h-9M16 12.3V9a2 2 0 0 1 4 0v3.3M5 8V6.5a3 3 0 0 1 6 0V8" />
        <Circle cx={16} cy={13} r={0.85} strokeWidth={1.2} />
        <Circle cx={20} cy={13} r={0.85} strokeWidth={1.2} />
        <Path d="M3 8h10l1 12H2z" fill={color} />
        <Path d="M5.3 14.2l2 2 3.5-4" stroke="white" />
      </G>
    </Svg>
  );
}

/**
 * Slightly taller than the gap between shelves: a box from 6.6 ends at 11.2, past the shelf's top
 * at 10.6, so box and shelf join without a gap.
 */
const BOX = { width: 5.8, height: 4.6 };

/**
 * The white strip is centred on its box, as 0.22 + 0.56 + 0.22 makes the full width.
 */
function InventoryNavIcon({ color, size = 20 }: DrawnProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" aria-hidden>
      {[3.2, 10.6, 18].map((y) => (
        <Rect key={y} x={3} y={y} width={18} height={2.8} fill={color} />
      ))}
      {[6.6, 14].flatMap((y) =>
        [4.4, 11.6].map((x) => (
          <G key={`${x} ${y}`}>
            <Rect x={x} y={y} {...BOX} fill={color} />
            <Rect
              x={x + BOX.width * 0.22}
              y={y + 0.35}
              width={BOX.width * 0.56}
              height={BOX.height * 0.18}
              fill="white"
            />
          </G>
        )),
      )}
    </Svg>
  );
}

function VanIcon({ color, size = 20 }: DrawnProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" aria-hidden>
      <G {...LINE} stroke={color}>
        <Path d="M4.5 17H2V6h14l6 6v5h-2.5M9 17h6M14 6v6h8" />
        <Circle cx={6.75} cy={17} r={2.25} />
        <Circle cx={17.25} cy={17} r={2.25} />
      </G>
    </Svg>
  );
}

const VAN_KEYS = ['field-stock', 'field-stocks', 'field_stock', 'van'];

/**
 * Only colour and size reach the pictures. The drawn ones have no filled form, so colour alone
 * marks them as current.
 */
export function NavIcon({
  option,
  isCurrent,
  ...look
}: Required<DrawnProps> & { option: DrawerOption; isCurrent: boolean }) {
  if (option.key === 'sales-history') return <SalesNavIcon {...look} />;
  if (option.key === 'inventory') return <InventoryNavIcon {...look} />;
  if (VAN_KEYS.includes(option.key)) return <VanIcon {...look} />;
  return <Icon name={iconForm(option.icon, isCurrent ? 'filled' : 'outline')} {...look} />;
}
