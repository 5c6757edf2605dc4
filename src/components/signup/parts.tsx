/*
 * Gives the sign-up steps their text, spacing, sections, fields and info cards, so that they share
 * one look. SignupText is the base: it turns a tone into size, weight, colour and line height, and
 * other pieces use it for their titles, helpers, errors and facts. Helpers and footnotes that are
 * missing or empty are left out altogether, so they leave no gap.
 */
import { Children, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText, type AppTextProps } from '@/components/base/Text';
import { TextField, type TextFieldProps } from '@/components/kit/TextField';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Here color names a key of the theme's colours, not a colour, so it is looked up at render and
 * follows the theme. The const assertion keeps the names literal, which that lookup needs to
 * type-check.
 */
const TONES = {
  strong: { variant: 'md', weight: 'semiBold', color: 'neutralStrong', lineHeight: 22 },
  lead: { variant: 'md', weight: 'regular', color: 'neutral', lineHeight: 22 },
  helper: { variant: 'sm', weight: 'regular', color: 'neutral', lineHeight: 20 },
  error: { variant: 'sm', weight: 'regular', color: 'danger', lineHeight: 20 },
} as const;

/**
 * Order decides who wins: the caller's props are spread after variant and weight and can replace
 * both, while colour and line height come from the tone unless style, last in its list, sets them.
 * Without a tone the text is a helper.
 */
export function SignupText({
  tone = 'helper',
  centred,
  style,
  ...text
}: AppTextProps & { tone?: keyof typeof TONES; centred?: boolean }) {
  const colors = useThemeColor();
  const { variant, weight, color, lineHeight } = TONES[tone];
  return (
    <AppText
      variant={variant}
      weight={weight}
      {...text}
      style={[{ color: colors[color], lineHeight }, centred && styles.centred, style]}
    />
  );
}

/** Nothing while nothing is wrong. */
export function SignupError({ children }: { children?: string | null }) {
  return children ? (
    <SignupText tone="error" role="alert">
      {children}
    </SignupText>
  ) : null;
}

/** Parts one below the other: 24 apart for sections, less for what belongs together. */
export function SignupStack({ gap = 24, children }: { gap?: 8 | 12 | 16 | 24; children: ReactNode }) {
  return <View style={{ gap }}>{children}</View>;
}

interface SignupSectionProps {
  title: string;
  helper?: string;
  footnote?: string;
  badge?: ReactNode;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

export function SignupSection({ title, helper, footnote, badge, children, style }: SignupSectionProps) {
  return (
    <View style={[styles.section, style]}>
      <View style={styles.heading}>
        <View style={styles.titleRow}>
          <SignupText tone="strong" role="heading" aria-level={2}>
            {title}
          </SignupText>
          {badge}
        </View>
        {helper ? <SignupText>{helper}</SignupText> : null}
      </View>
      {children}
      {footnote ? <SignupText>{footnote}</SignupText> : null}
    </View>
  );
}

/**
 * The label and helper are taken out and drawn above, so TextField gets the label only as its
 * accessibility label, and containerStyle goes to the outer view instead of the field. Whatever
 * else is passed goes on to TextField, and may replace that accessibility label.
 */
export function SignupFormField({ label, helper, containerStyle, ...field }: TextFieldProps & { helper?: string }) {
  return (
    <View style={[styles.field, containerStyle]}>
      <View style={styles.heading}>
        {label ? <SignupText tone="strong">{label}</SignupText> : null}
        {helper ? <SignupText>{helper}</SignupText> : null}
      </View>
      <TextField accessibilityLabel={label} {...field} />
    </View>
  );
}

interface SignupInfoCardProps {
  tone?: 'neutral' | 'success' | 'info';
  icon?: IconName;
  title?: string;
  children?: ReactNode;
}

export function SignupInfoCard({ tone = 'neutral', icon, title, children }: SignupInfoCardProps) {
  const colors = useThemeColor();
  // ink is for the icon alone and is no view style, so it is split off before the rest becomes the
  // card's look.
  const { ink, ...look } = {
    neutral: { backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorder, ink: colors.neutral },
    success: { backgroundColor: colors.successSurface, borderColor: colors.brandGreenBorder, ink: colors.success },
    info: { backgroundColor: colors.surfaceAccent, borderColor: colors.primaryBorder, ink: colors.primary },
  }[tone];
  return (
    <View style={[styles.info, look]}>
      {icon || title ? (
        <View style={styles.infoTitle}>
          {icon ? <Icon name={icon} size={18} color={ink} /> : null}
          <AppText variant="sm" weight="bold" style={[styles.shrinks, { color: colors.neutralStrong }]}>
            {title}
          </AppText>
        </View>
      ) : null}
      {children}
    </View>
  );
}

export function SignupFact({ label, value }: { label: string; value: string }) {
  return (
    <View style={styles.titleRow}>
      <SignupText>{label}</SignupText>
      <SignupText tone="strong" selectable style={styles.shrinks}>
        {value}
      </SignupText>
    </View>
  );
}

/** Side by side where there is room. */
export function SignupTwoColumnRow({ enabled, children }: { enabled?: boolean; children: ReactNode }) {
  if (!enabled) return <SignupStack gap={16}>{children}</SignupStack>;
  // toArray drops null and false, so a missing first child lets the second move into its place,
  // and a single child keeps to the left half. Children after the second aren't shown here, while
  // the stacked form above shows them.
  const [first, second] = Children.toArray(children);
  return (
    <View style={styles.columns}>
      <View style={styles.column}>{first}</View>
      <View style={styles.column}>{second}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  centred: { textAlign: 'center' },
  shrinks: { flexShrink: 1 },
  section: { gap: 12 },
  heading: { gap: 2 },
  titleRow: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  field: { gap: 8 },
  info: { gap: 8, padding: 16, borderWidth: 1, borderRadius: KIT_RADIUS.inset },
  infoTitle: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  columns: { flexDirection: 'row', alignItems: 'flex-start', gap: 16 },
  column: { flex: 1 },
});
