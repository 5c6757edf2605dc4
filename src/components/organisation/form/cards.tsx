/*
 * Supplies the surface, the heading and the status label that the organisation's forms are built
 * from. The card sets a light palette for whatever is inside it, so that parts which read the
 * palette fit its white background. Heading and pill take their colours straight from `demoHub`
 * instead, and look the same inside a card or outside one.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { DEMO_CARD_SHADOW, demoHub } from '@/theme/demo-hub';
import { lightColors } from '@/theme/palettes';
import { SurfacePalette } from '@/theme/theme-store';

/** Light on every device, with all that stands on it. */
export const DemoCard = ({ children }: { children: ReactNode }) => (
  <SurfacePalette value={lightColors}>
    <View style={styles.card}>{children}</View>
  </SurfacePalette>
);

interface DemoSectionHeaderProps {
  icon?: IconName;
  title: string;
  subtitle?: string;
}

/**
 * An empty subtitle is left out like a missing one, so it leaves no gap above the dividing line.
 * The title may shrink, which lets a long one wrap beside the icon instead of pushing past the
 * edge.
 */
export function DemoSectionHeader({ icon, title, subtitle }: DemoSectionHeaderProps) {
  return (
    <View style={styles.head}>
      <View style={styles.headLine}>
        {icon ? <Icon name={icon} size={16} color={demoHub.brand600} /> : null}
        <Text role="heading" aria-level={2} style={styles.title}>
          {title}
        </Text>
      </View>
      {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
    </View>
  );
}

/**
 * `DemoPillTone` is derived from these keys: a tone added here can be used at once, and one that
 * is taken away fails to compile wherever it is still named.
 */
const PILLS = {
  emerald: { fill: demoHub.emerald100, ink: demoHub.emerald800 },
  amber: { fill: demoHub.amber100, ink: demoHub.amber800 },
  slate: { fill: demoHub.slate100, ink: demoHub.slate600 },
  brand: { fill: demoHub.brand50, ink: demoHub.brand700 },
} as const;

export type DemoPillTone = keyof typeof PILLS;

export function DemoStatusPill({ label, tone = 'emerald' }: { label: string; tone?: DemoPillTone }) {
  const { fill, ink } = PILLS[tone];
  return (
    <View style={[styles.pill, { backgroundColor: fill }]}>
      <Text style={[styles.pillLabel, { color: ink }]}>{label}</Text>
    </View>
  );
}

/**
 * `alignSelf` keeps a pill as wide as its words, where a column would stretch it. The radius of
 * 999 is far more than half its height, so the ends stay round at any text size.
 */
const styles = StyleSheet.create({
  card: {
    padding: 16,
    borderWidth: 1,
    borderColor: demoHub.slate200,
    borderRadius: demoHub.radius2xl,
    backgroundColor: demoHub.white,
    boxShadow: DEMO_CARD_SHADOW,
  },
  head: { gap: 2, paddingBottom: 12, marginBottom: 12, borderBottomWidth: 1, borderColor: demoHub.slate100 },
  headLine: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flexShrink: 1, fontSize: 15, fontWeight: '700', color: demoHub.slate900 },
  subtitle: { fontSize: 12, fontWeight: '400', color: demoHub.slate500 },
  pill: { alignSelf: 'flex-start', paddingHorizontal: 8, paddingVertical: 3, borderRadius: 999 },
  pillLabel: { fontSize: 10, fontWeight: '700', textTransform: 'uppercase', letterSpacing: 0.4 },
});
