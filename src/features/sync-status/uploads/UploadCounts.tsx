/*
 * Shows three counts of unsent changes as cells, side by side or stacked when the density asks for
 * it. While `counts` is undefined each cell shows "…", so the layout is there before the first
 * answer.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import type { UnsentCounts } from './use-stopped-changes';

/**
 * Order here is order on screen. The colour is used only once there is something to count.
 */
const CELLS: readonly [key: keyof UnsentCounts, label: string, color: ColorKey][] = [
  ['pending', 'Pending', 'primary'],
  ['failed', 'Failed', 'danger'],
  ['needsReview', 'Needs review', 'warningStrong'],
];

/** The changes that the server lacks, by what holds them up. */
export function UploadCounts({ counts }: { counts: UnsentCounts | undefined }) {
  const colors = useThemeColor();
  const isStacked = useUiDensity().stackTitleAndPrice;
  return (
    <View style={[styles.counts, !isStacked && styles.inRow]}>
      {CELLS.map(([key, label, color]) => {
        // `??` keeps a zero, so 0 reads "0" and only a missing count reads "…". The colour below
        // tests truthiness instead: 0 and missing are neutral, while 2 failed shows in danger.
        const count = counts?.[key] ?? '…';
        return (
          <View
            key={key}
            role="group"
            aria-label={`${label}: ${count}`}
            style={[
              styles.cell,
              isStacked ? styles.line : [styles.column, key === 'needsReview' && styles.wide],
              { backgroundColor: colors.backgroundSoft },
            ]}
          >
            <AppText
              variant="lg"
              weight="bold"
              style={[styles.count, { color: colors[counts?.[key] ? color : 'neutral'] }]}
            >
              {count}
            </AppText>
            <Hint>{label}</Hint>
          </View>
        );
      })}
    </View>
  );
}

/**
 * In `line`, `row-reverse` puts the label first and the count at the far end, although the count
 * comes first in the markup.
 */
const styles = StyleSheet.create({
  counts: { gap: 8 },
  inRow: { flexDirection: 'row' },
  cell: { alignItems: 'center', padding: 8, borderRadius: KIT_RADIUS.control },
  // Equal where there is room; on a narrow phone the longest label takes what it needs.
  column: { flexGrow: 1, flexBasis: 0, minWidth: 72 },
  wide: { minWidth: 112 },
  line: { flexDirection: 'row-reverse', justifyContent: 'space-between', paddingHorizontal: 12 },
  count: { fontVariant: ['tabular-nums'] },
});
