/*
 * Draws the page's main heading, with a line for the team above it and a subtitle below, each left
 * out when it isn't given. Wide windows add a tile with the page's icon and start from a larger
 * font size.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { useWholeWords } from '@/components/base/use-whole-words';
import { Hint } from '@/components/kit/Words';
import { KIT_RADIUS, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { teamOpsPage } from './pages';

export interface TeamOpsTitleProps {
  title: string;
  subtitle?: string;
  /** Whose team it is. */
  context?: string;
}

/**
 * The icon is found by the title itself, so a changed title must also be known to teamOpsPage.
 */
export function TeamOpsTitle({ title, subtitle, context }: TeamOpsTitleProps) {
  const colors = useThemeColor();
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  // The heading takes its size from here, which is why its variant is null. The weight of 600
  // stands for the heading's semiBold: change both together. The probe has to be drawn along with
  // the title.
  const { fontSize, probe } = useWholeWords(title, { fontSize: FONT_SIZE[isWide ? 'xl' : 'lg'], fontWeight: '600' });
  return (
    <View style={styles.row}>
      {isWide ? (
        <View style={[styles.tile, { backgroundColor: colors.primary }]}>
          <Icon name={teamOpsPage(title).icon} size={24} color={colors.primaryOnSurface} />
        </View>
      ) : null}
      <View style={styles.texts}>
        {probe}
        {context ? (
          <AppText variant="sm" weight="medium" numberOfLines={1} style={{ color: colors.neutral }}>
            Team Ops · {context}
          </AppText>
        ) : null}
        <AppText
          role="heading"
          aria-level={1}
          variant={null}
          weight="semiBold"
          numberOfLines={2}
          style={{ color: colors.neutralStrong, fontSize }}
        >
          {title}
        </AppText>
        {subtitle ? <Hint numberOfLines={2}>{subtitle}</Hint> : null}
      </View>
    </View>
  );
}

/**
 * A minWidth of 0 lets long titles shrink and wrap beside the tile.
 */
const styles = StyleSheet.create({
  row: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: { width: 48, height: 48, borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
