/*
 * Builds lists of rows that lead somewhere or do something, under an optional heading.
 * `ScreenLink` asks whether its `href` exists and, if so, hands its other props to `LinkItem`
 * along with an `onPress` that pushes that route. `LinkItem` then draws the tile, the words and
 * whatever stands at the end, and becomes a button only when it has an `onPress`.
 */
import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { rowHighlight } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { Card } from './Card';
import { SectionHeading } from './SectionHeading';
import { Hint, Label } from './Words';

/** A list of places, on a card. */
export function LinkSection({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <View style={styles.section}>
      {title ? <SectionHeading>{title}</SectionHeading> : null}
      <Card padded={false} style={styles.rows}>
        {children}
      </Card>
    </View>
  );
}

interface LinkItemProps {
  icon: IconName;
  title: string;
  subtitle: string;
  value?: string;
  /** Stands in place of the chevron. */
  control?: ReactNode;
  /**
   * While set, a spinner takes the place of the control or chevron and the row can't be pressed,
   * so a second press can't start the same work again.
   */
  busy?: boolean;
  destructive?: boolean;
  onPress?: () => void;
}

/** Where it leads, or what it does, with an icon on a tile. */
export function LinkItem({ icon, title, subtitle, value, control, busy, destructive, onPress }: LinkItemProps) {
  const colors = useThemeColor();
  const { stackTitleAndPrice: isStacked } = useUiDensity();
  const shownValue = value ? (
    <Label variant="sm" style={{ color: colors.primary }}>
      {value}
    </Label>
  ) : null;
  // `??` passes over null and undefined only, so a `control` of `false` leaves the end empty and
  // brings no chevron back. Without a control, the chevron shows just where a press does
  // something.
  const end = control ?? (onPress ? <Icon name="chevron-forward" size={18} color={colors.neutral} /> : null);
  const content = (
    <>
      <View style={[styles.icon, { backgroundColor: destructive ? colors.dangerSurface : colors.primarySoft }]}>
        <Icon name={icon} size={20} color={destructive ? colors.danger : colors.primary} />
      </View>
      <View style={styles.words}>
        <Label>{title}</Label>
        <Hint>{subtitle}</Hint>
        {isStacked ? shownValue : null}
      </View>
      {isStacked ? null : shownValue}
      {busy ? <ActivityIndicator accessibilityLabel="Working" color={colors.primary} /> : end}
    </>
  );
  // A row that has a `control` but no `onPress` ends here, so its control isn't nested inside
  // another button.
  if (!onPress) return <View style={styles.row}>{content}</View>;
  return (
    <Pressable
      role="button"
      disabled={busy}
      onPress={onPress}
      style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && rowHighlight(colors)]}
    >
      {content}
    </Pressable>
  );
}

/** Out of sight until its screen exists. */
export function ScreenLink({ href, ...row }: Omit<LinkItemProps, 'onPress'> & { href: string }) {
  const screenExists = useScreenExists();
  // The props can't carry an `onPress`, as the type leaves it out. `push` puts the new screen on
  // top of the present one, so going back returns here.
  return screenExists(href) ? <LinkItem {...row} onPress={() => router.push(href)} /> : null;
}

/**
 * The 4 of `rows` and the 12 of `row` add up to 16 around a row's content, while the highlight
 * starts at 4.
 */
const styles = StyleSheet.create({
  section: { gap: 8 },
  rows: { padding: 4 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 12, borderRadius: KIT_RADIUS.control },
  icon: { width: 36, height: 36, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1, gap: 2 },
});
