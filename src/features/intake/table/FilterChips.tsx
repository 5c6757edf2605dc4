/*
 * Turns the draft and its review into a row of filter chips with counts, and passes a tapped chip
 * to the workbench, which holds the chosen filter. It keeps no state of its own: counts are worked
 * out from the props on each draw.
 */
import { StyleSheet } from 'react-native';
import { FilterChip } from '@/components/kit';
import { HorizontalCarouselScrollView } from '@/components/report/HorizontalCarouselScrollView';
import { type BulkReview, REVIEW_REASON_CODES } from '@/lib/intake/review';
import { type BulkProductRow, isBulkRowBlank } from '@/lib/intake/row';
import { FILTER_LABELS, type SheetFilter } from '@/lib/intake/sheet';
import { formatCount } from '@/lib/text/count';
import { useWorkbench } from '../workbench';

interface FilterChipsProps {
  filter: SheetFilter;
  rows: readonly BulkProductRow[];
  review: BulkReview;
}

/** How far the draft is, and the way to each pile. What holds no rows isn't offered. */
export function FilterChips({ filter, rows, review }: FilterChipsProps) {
  const { chooseFilter } = useWorkbench();
  // The order here is the order on screen. Blank rows don't count towards 'all', so five rows of
  // which two are blank show 3. Imported rows are counted from the rows themselves, by their
  // published id, not from the review.
  const counts: [SheetFilter, number][] = [
    ['all', rows.filter((row) => !isBulkRowBlank(row)).length],
    ['ready', review.ready.length],
    ['review', review.reasons.length],
    ...REVIEW_REASON_CODES.map((code): [SheetFilter, number] => [code, review.buckets[code]]),
    ['skipped', review.skipped.length],
    ['imported', rows.filter(({ publishedProductId }) => publishedProductId).length],
  ];
  // The chosen chip stays even at zero, so settling the last row of a pile doesn't take away the
  // chip that shows where one is.
  return (
    <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
      {counts.map(([key, count]) =>
        count || key === 'all' || key === filter ? (
          <FilterChip
            key={key}
            label={`${FILTER_LABELS[key]} · ${formatCount(count)}`}
            selected={key === filter}
            onPress={() => chooseFilter(key)}
          />
        ) : null,
      )}
    </HorizontalCarouselScrollView>
  );
}

const styles = StyleSheet.create({ chips: { gap: 8, paddingVertical: 4 } });
