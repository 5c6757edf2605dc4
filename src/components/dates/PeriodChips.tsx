/*
 * Draws a row of chips for choosing a period: one for each preset, and a last one for a custom
 * range. Taps go through `choose` of `useDateRangeSelect`, which passes a preset straight to
 * `onSelect` but opens the dialog for `custom`, whose days are reported once they are applied.
 */
import { StyleSheet } from 'react-native';
import { FilterChip } from '@/components/kit/FilterChip';
import { HorizontalCarouselScrollView } from '@/components/report/HorizontalCarouselScrollView';
import { customRangeOf, dateRangeLabel } from '@/lib/reports/date-range-id';
import { useDateRangeSelect } from './use-date-range-select';

interface PeriodChipsProps {
  presets: readonly string[];
  rangeId: string;
  onSelect(rangeId: string): void;
  timezone: string;
}

/** The usual periods one tap away, and days of one's own after them. It runs to the window's edges. */
export function PeriodChips({ presets, rangeId, onSelect, timezone }: PeriodChipsProps) {
  const { choose, dialog } = useDateRangeSelect({ rangeId, onSelect, timezone });
  // Read from the id, so no separate flag can disagree with it; the last chip is then marked and
  // labelled with the range itself.
  const isCustom = customRangeOf(rangeId) !== null;
  return (
    <>
      <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
        {presets.map((id) => (
          <FilterChip key={id} label={dateRangeLabel(id)} selected={id === rangeId} onPress={() => choose(id)} />
        ))}
        <FilterChip
          label={dateRangeLabel(isCustom ? rangeId : 'custom')}
          iconName="calendar-outline"
          selected={isCustom}
          onPress={() => choose('custom')}
        />
      </HorizontalCarouselScrollView>
      {dialog}
    </>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', gap: 8, paddingHorizontal: 16, paddingVertical: 4 },
});
