/*
 * Picks the glyph for a navigation entry: a van drawn as an SVG path for the keys of Van
 * Inventory, and the icon font for all others. The van is one path filled by the even-odd rule, so
 * a shape that lies inside another becomes a hole.
 */
import Svg, { Path } from 'react-native-svg';
import { Icon, type IconName } from '@/components/base/Icon';

/**
 * Compared as whole strings: "field-stock" is found, "legacy-field-stock" is not.
 */
const VAN_KEYS = ['field-stock', 'field-stocks', 'field_stock', 'van'];

export const isVanInventoryChromeKey = (key: string): boolean => VAN_KEYS.includes(key);

/**
 * A circle of radius 1.5 around (x, 17), begun at its lowest point, 17 + 1.5 = 18.5.
 */
const WHEEL = (x: number) => `M${x} 18.5c.83 0 1.5-.67 1.5-1.5s-.67-1.5-1.5-1.5-1.5.67-1.5 1.5.67 1.5 1.5 1.5Z`;
const BODY = `${WHEEL(18)}${WHEEL(6)}M19.5 9.5H17V12h4.46L19.5 9.5ZM20 8l3 4v5h-2c0 1.66-1.34 3-3 3s-3-1.34-3-3H9c0 1.66-1.34 3-3 3s-3-1.34-3-3H1V6c0-1.11.89-2 2-2h14v4h3Z`;
/**
 * Lies within the body and so cuts the cargo space out of it. The focused icon leaves it off and
 * looks solid.
 */
const CARGO = 'M3 6v9h.76C4.31 14.39 5.11 14 6 14s1.69.39 2.24 1H15V6H3Z';

interface VanIconProps {
  color: string;
  size?: number;
  focused?: boolean;
}

/** Drawn here: the icon font that has a van weighs more than all our other glyphs. */
export function VanInventoryIcon({ color, size = 20, focused = false }: VanIconProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" aria-hidden>
      <Path d={focused ? BODY : BODY + CARGO} fill={color} fillRule="evenodd" />
    </Svg>
  );
}

export const renderVanInventoryIcon = (props: VanIconProps) => <VanInventoryIcon {...props} />;

interface VanOrIoniconProps {
  chromeKey: string;
  name: IconName;
  size: number;
  color: string;
  focused?: boolean;
}

/** The van wherever a key stands for Van Inventory, else the named glyph. */
export function VanOrIonicon({ chromeKey, name, size, color, focused }: VanOrIoniconProps) {
  if (isVanInventoryChromeKey(chromeKey)) return <VanInventoryIcon color={color} size={size} focused={focused} />;
  return <Icon name={name} size={size} color={color} />;
}
