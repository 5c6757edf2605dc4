/*
 * Frames a part of a product tab as a card: an optional banner on top, then the heading with at
 * most one button beside it, then whatever children the caller gives. The button's look comes from
 * its variant, while its behaviour comes from `disabled` and `onPress`. No state is kept here, so
 * the caller decides what is shown and what a press does.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Card, KIT_RADIUS } from '@/components/kit';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from './parts';

/**
 * `variant` and `disabled` are independent. A 'locked' button only looks different and still calls
 * `onPress`; `disabled` is what stops the press.
 */
export interface SectionCta {
  label: string;
  icon?: IconName;
  variant?: 'primary' | 'soft' | 'locked';
  disabled?: boolean;
  onPress(): void;
}

/**
 * Leaving out `hint`, `banner` or `cta` removes that piece altogether, and an empty string for the
 * first two does the same. `style` is applied after the card's own spacing and can override it.
 */
interface ProductTabSectionProps {
  title: string;
  hint?: string;
  banner?: string;
  cta?: SectionCta;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** One section of a product's tab: what it is about, its one action, and its contents. */
export function ProductTabSection({ title, hint, banner, cta, children, style }: ProductTabSectionProps) {
  const colors = useThemeColor();
  return (
    <Card style={[layout.stack, style]}>
      {banner ? (
        <View style={[styles.banner, { backgroundColor: colors.primarySoft }]}>
          <Icon name="information-circle-outline" size={18} color={colors.primary} />
          <Hint style={[layout.fill, { color: colors.primary }]}>{banner}</Hint>
        </View>
      ) : null}
      <View style={layout.wrap}>
        <View style={styles.heading}>
          <Strong role="heading" aria-level={2} variant="lg">
            {title}
          </Strong>
          {hint ? <Hint>{hint}</Hint> : null}
        </View>
        {cta ? <CtaButton {...cta} /> : null}
      </View>
      {children}
    </Card>
  );
}

function CtaButton({ label, icon, variant = 'primary', disabled = false, onPress }: SectionCta) {
  const colors = useThemeColor();
  // `color` is split off because it belongs to the icon and the text, while the rest of the look
  // goes on the pressable. With 'soft', for instance, the label takes `primary` and the box takes
  // `primarySoft` and `primaryBorder`.
  const { color, ...look } = {
    primary: { backgroundColor: colors.primary, borderColor: colors.primary, color: colors.primaryOnSurface },
    soft: { backgroundColor: colors.primarySoft, borderColor: colors.primaryBorder, color: colors.primary },
    locked: { backgroundColor: colors.surface, borderColor: colors.surfaceBorder, color: colors.neutralStrong },
  }[variant];
  // Later styles win, so the disabled opacity overrides the pressed one. A locked button doesn't
  // fade under the finger, though its press still counts.
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.cta,
        look,
        pressed && variant !== 'locked' && { opacity: OPACITY.pressed },
        disabled && { opacity: OPACITY.disabled },
      ]}
    >
      {icon ? <Icon name={icon} size={16} color={color} /> : null}
      <Strong variant="sm" style={{ color }}>
        {label}
      </Strong>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  banner: { flexDirection: 'row', alignItems: 'center', gap: 8, padding: 12, borderRadius: KIT_RADIUS.control },
  heading: { flexGrow: 1, flexShrink: 1, flexBasis: 140 },
  cta: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.pill,
  },
});
