/*
 * Puts a report's screen together from its props and from a few hooks for dates, visible columns,
 * sync words and scrolling. The measured width, the columns' widths and the stored arrangement
 * together decide whether chart and table stand side by side. From the same values come the header
 * actions, and FrameBody gets the outcome. One piece of state says which dock is open, and the
 * date dialog is drawn beside the docks, not within them.
 */
import { type ReactNode, useRef, useState } from 'react';
import { type ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useMeasuredSize } from '@/components/charts/ChartCard';
import { Loaded } from '@/components/data';
import { Banner } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useAuthStore } from '@/stores/auth-store';
import type { PageHeaderAction } from '../page-header-actions';
import { ReportScreenLayout } from '../ReportScreenLayout';
import { ColumnPicker } from './ColumnPicker';
import { useFrameDates } from './date-controls';
import { FiltersDock } from './FiltersDock';
import { FrameBody } from './FrameBody';
import { isReportFrameWide, resolveReportFrameStacked, tableFitsBesideChart } from './layout';
import type { ReportFrameProps } from './props';
import { ReportOutletDropdown } from './ReportOutletDropdown';
import { useReportFrameArrangement, useReportFrameColumnPrefs } from './use-preferences';
import { useSyncWords } from './use-sync-words';

/**
 * The default for around, so the screen can call it without asking whether a report gave one.
 */
const asTheyAre = (figures: ReactNode) => figures;

/** A report's screen: figures, one chart and a paged table under period and filters. It loads and filters nothing itself. */
export function ReportFrame<Row extends object>(props: ReportFrameProps<Row>) {
  const { columnPrefsId, columns, reading, outletScope, around = asTheyAre } = props;
  // One value for both docks, so that they can't be open together.
  const [open, setOpen] = useState<'filters' | 'columns' | null>(null);
  const close = () => setOpen(null);
  // close goes along as the hook's onOpenDialog, so the filters dock can give way when the range
  // dialog opens.
  const dates = useFrameDates(props, close);
  const choice = useVisibleColumns(props);
  const { freshness, notice } = useSyncWords(props);
  const { scroller, body, scrollTo } = useJump();

  const paddingBottom = useTabBarSafePadding();
  const [size, onLayout] = useMeasuredSize();
  const window = useWindowDimensions();
  // A width that is missing or 0, as before the first layout, falls back to the window's.
  const isWide = isReportFrameWide(size.width || window.width);
  const [arrangement, setArrangement] = useReportFrameArrangement();
  // Counts the visible columns alone, so hiding one can make room. Four columns without a width
  // count 130 each, 520 in all: too much for half of 1000, but right for half of 1040.
  const hasRoomBeside = tableFitsBesideChart(choice.columns ?? [], size.width || window.width);
  // Lack of room overrules the stored arrangement without changing it, so the person's choice
  // returns with the room.
  const stacked = !hasRoomBeside || resolveReportFrameStacked(isWide, arrangement);

  // A copy, because the pushes below would otherwise change the array that the report passed in.
  const actions: PageHeaderAction[] = [...(props.actions ?? [])];
  // The action appears only where the dock would have something in it: a date control or the
  // report's own filters.
  if (columnPrefsId && (dates.section || props.filtersSlot)) {
    // The dates add at most 1. A range other than the default with two extra filters shows 3.
    const badgeCount = dates.badgeCount + (props.extraFilterBadgeCount ?? 0);
    actions.push({
      key: 'filters',
      label: 'Filters',
      icon: 'options-outline',
      badgeCount,
      onPress: () => setOpen('filters'),
    });
  }
  if (columnPrefsId && columns) {
    actions.push({ key: 'columns', label: 'Columns', icon: 'grid-outline', onPress: () => setOpen('columns') });
  }
  // Offered only where a press changes something. On a narrow screen, or with columns too wide,
  // the frame is stacked whatever is stored.
  if (isWide && hasRoomBeside && props.chart && columns) {
    // Within this branch stacked mirrors the stored arrangement, so turning it round is a true
    // toggle.
    const onPress = () => setArrangement(stacked ? 'split' : 'stacked');
    actions.push({
      key: 'arrangement',
      label: stacked ? 'Side by side' : 'Stack',
      icon: stacked ? 'swap-horizontal' : 'swap-vertical',
      onPress,
    });
  }

  // The report's own accessory comes first; the date select fills the place only for a report with
  // a columnPrefsId.
  const accessory = props.searchAccessory ?? (columnPrefsId ? dates.select : null);
  // The layout has room for it only with a search field. On a phone it shares a line with the outlets.
  const isInToolbar = !props.onSearchChange || (!isWide && outletScope !== undefined);
  // The props after the spread must stay after it: columns replaces the full list with the visible
  // ones. listKey changes with the range or the search, so it tells one list from the next. Making
  // this element renders nothing yet, so it can be built before the reading is ready.
  const figures = (
    <FrameBody
      {...props}
      columns={choice.columns}
      listKey={`${props.dateRangeId} ${props.searchQuery}`}
      {...{ isWide, stacked, scrollTo }}
    />
  );
  // syncMessage is set to null after the spread because useSyncWords has already seen it, and its
  // notice goes into the banner. The spread would otherwise pass the report's message on as well.
  return (
    <>
      <ReportScreenLayout
        {...props}
        actions={actions}
        headerActionsEnd={props.exportSlot}
        searchAccessory={isInToolbar ? null : accessory}
        searchAccessoryPlacement={
          props.searchAccessory && props.searchAccessoryPlacement
            ? props.searchAccessoryPlacement
            : isWide
              ? 'beside'
              : 'below'
        }
        syncMessage={null}
        banner={notice ? <Banner tone="warning">{notice}</Banner> : null}
        scrollRef={scroller}
      >
        {/* It takes the focus, so that the keys scroll a report that has no control in it. */}
        <View ref={body} tabIndex={0} onLayout={onLayout} style={[styles.body, { paddingBottom }]}>
          <View style={styles.toolbar}>
            {isInToolbar && accessory ? <View style={styles.accessory}>{accessory}</View> : null}
            {props.dateChips ? dates.chips : null}
            {outletScope ? <ReportOutletDropdown scope={outletScope} /> : null}
            <Hint>{freshness}</Hint>
          </View>
          {around(
            reading ? (
              <Loaded from={reading} what="this report">
                {() => figures}
              </Loaded>
            ) : (
              figures
            ),
          )}
        </View>
      </ReportScreenLayout>
      {open === 'filters' ? (
        <FiltersDock dates={dates} hint={props.filtersHint} onClose={close}>
          {props.filtersSlot}
        </FiltersDock>
      ) : null}
      {open === 'columns' && columns ? <ColumnPicker {...choice} columns={columns} onClose={close} /> : null}
      {dates.dialog}
    </>
  );
}

/**
 * Joins the stored choice with the report's columns. A scope or user given by the report goes
 * before the signed-in one. Without a columnPrefsId the report's default keys are not passed on.
 */
function useVisibleColumns<Row>({ columns, columnPrefsId, ...props }: ReportFrameProps<Row>) {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  const userId = useAuthStore((state) => state.user?.id);
  const prefs = useReportFrameColumnPrefs({
    reportId: columnPrefsId,
    storeId: props.columnPrefsScopeId ?? storeId,
    userId: props.columnPrefsUserId ?? userId,
    availableKeys: columns?.map(({ key }) => key) ?? [],
    defaultKeys: columnPrefsId ? props.defaultColumnKeys : undefined,
    allKeys: props.allColumnKeys,
  });
  // Filtering the report's list keeps the report's order: columns a, b, c with visible keys c, a
  // give a, c. Without columns the result stays undefined, which is not the same as an empty list.
  return { ...prefs, columns: columns?.filter(({ key }) => prefs.visibleKeys.includes(key)) };
}

/** Measured at the press: a browser tells of no layout when a block only moves. */
function useJump() {
  const scroller = useRef<ScrollView>(null);
  // The block's position is measured against this view, so the block has to lie inside it.
  const body = useRef<View>(null);
  // Stops 8 short of the block to leave a little air above it, and never goes below 0: a block at
  // 300 scrolls to 292, one at 5 to 0. Before the body is mounted, a call does nothing.
  const scrollTo = (block: View) => {
    if (body.current)
      block.measureLayout(body.current, (_, y) =>
        scroller.current?.scrollTo({ y: Math.max(0, y - 8), animated: true }),
      );
  };
  return { scroller, body, scrollTo };
}

const styles = StyleSheet.create({
  body: { flexGrow: 1, gap: 16 },
  toolbar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, rowGap: 8, paddingTop: 4 },
  accessory: { maxWidth: '100%' },
});
