/*
 * Shows the rows in view one page at a time, as a table or as cards, with a pager below. Page,
 * page size and selection live in the workbench store; this component derives the slice to draw
 * from them and writes page changes back. The review is indexed by row id once per draw, and each
 * row gets its reason and standing from that index. The header passed in scrolls as part of the
 * list.
 */
import { type ReactElement, useDeferredValue, useRef } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { EmptyState } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { Rule } from '@/components/kit/LongList';
import { Pager } from '@/components/kit/Pager';
import { Hint } from '@/components/kit/Words';
import type { BulkReview } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { PAGE_SIZES, reviewIndex } from '@/lib/intake/sheet';
import { tillSummary } from '@/lib/intake/unit-review';
import type { WizardState } from '@/lib/intake/wizard';
import { formatCount } from '@/lib/text/count';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useStockOff, useWorkbench, useWorkbenchState } from '../workbench';
import { CELLS, IntakeSheetRow, NARROW_CELLS, SheetHeading } from './IntakeSheetRow';

interface IntakeSheetProps {
  /** With the units that are sold. */
  wizard: WizardState;
  /** Those in view. */
  rows: readonly BulkProductRow[];
  review: BulkReview;
  /**
   * When false there is no heading and rows get null cells, which makes them draw as cards.
   */
  isTable: boolean;
  /** Beside the open editor there is no room for every column. */
  isNarrow: boolean;
  /** Scrolls away with the rows. */
  header?: ReactElement;
}

/**
 * The select works with strings, so sizes are turned into text here and back with Number when one
 * is chosen.
 */
const SIZES = PAGE_SIZES.map((size) => ({ value: String(size), label: `${size} rows` }));

export function IntakeSheet({ wizard, rows, review, isTable, isNarrow, header }: IntakeSheetProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { store, chooseFilter } = useWorkbench();
  const list = useRef<FlatList<BulkProductRow>>(null);
  // Deferred together with the page size, so a tap on the pager is taken at once and the heavier
  // drawing of rows follows.
  const wanted = useDeferredValue(useWorkbenchState((state) => state.page));
  const pageSize = useDeferredValue(useWorkbenchState((state) => state.pageSize));
  const selectedId = useWorkbenchState((state) => state.selectedId);
  const busy = useWorkbenchState((state) => state.busy);
  const isStockOff = useStockOff();
  // No rows still make one page, which keeps the page index below from becoming -1.
  const pageCount = Math.max(1, Math.ceil(rows.length / pageSize));
  // The stored page can lie past the end once a filter or an edit shrinks the rows. With 60 rows
  // at 25 a page there are 3 pages, so a wanted index of 4 becomes 2, start is 50 and rows 51 to
  // 60 show. The store isn't corrected, just the page drawn.
  const page = Math.min(wanted, pageCount - 1);
  const start = page * pageSize;
  const { reasons, ready, skipped } = reviewIndex(review);
  // Takes an index from 0, whereas the pager counts from 1. Without the scroll the list would keep
  // its offset and open the new page partway down.
  const turn = (next: number) => {
    store.setState({ page: next });
    list.current?.scrollToOffset({ offset: 0, animated: false });
  };
  const cells = isNarrow ? NARROW_CELLS : CELLS;
  // Row numbers run on across pages and count within the current view: the first row of the third
  // page at 25 a page is 51. The empty state clears the search as well as the filter, since a
  // leftover query could still hide everything. The foot depends on the first page size, not the
  // chosen one, so the size can still be changed when a large page holds all the rows. A new size
  // goes back to page 0, because the old index would point at other rows.
  return (
    <View style={[styles.surface, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      {isTable ? <SheetHeading cells={cells} /> : null}
      <FlatList
        ref={list}
        data={rows.slice(start, start + pageSize)}
        keyExtractor={({ id }) => id}
        ItemSeparatorComponent={Rule}
        initialNumToRender={15}
        windowSize={5}
        keyboardShouldPersistTaps="handled"
        tabIndex={-1}
        ListHeaderComponent={header}
        ListEmptyComponent={
          <EmptyState
            icon="checkmark-done-outline"
            title="No products here"
            actionLabel="Show all"
            onAction={() => {
              store.setState({ query: '' });
              chooseFilter('all');
            }}
          />
        }
        renderItem={({ item, index }) => (
          <IntakeSheetRow
            row={item}
            number={start + index + 1}
            reason={reasons.get(item.id)?.message}
            onTill={tillSummary(item, wizard.unitReview, isStockOff)}
            isReady={ready.has(item.id)}
            isSkipped={skipped.has(item.id)}
            isSelected={item.id === selectedId}
            cells={isTable ? cells : null}
            disabled={busy}
          />
        )}
      />
      {rows.length > PAGE_SIZES[0] ? (
        <View style={[styles.foot, { borderColor: colors.surfaceBorder }]}>
          <Hint>{`${formatCount(start + 1)} to ${formatCount(Math.min(rows.length, start + pageSize))} of ${formatCount(rows.length)}`}</Hint>
          <View style={styles.pager}>
            <Pager page={page + 1} pageCount={pageCount} onChange={(next) => turn(next - 1)} />
          </View>
          {isMobile ? null : (
            <FilterSelect
              label="Show"
              value={String(pageSize)}
              options={SIZES}
              onChange={(size) => store.setState({ pageSize: Number(size), page: 0 })}
            />
          )}
        </View>
      ) : null}
    </View>
  );
}

/**
 * minWidth 0 lets the surface shrink beside the editor, and hidden overflow clips the rows to the
 * rounded corners.
 */
const styles = StyleSheet.create({
  surface: { flex: 1, minWidth: 0, borderWidth: 1, borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  foot: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderTopWidth: 1,
  },
  pager: { flexShrink: 1 },
});
