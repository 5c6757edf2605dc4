/*
 * Lets somebody choose the outlets of a report, either any number of them or one against all. Both
 * selectors are controlled: the selection arrives in props and leaves through a callback, with
 * null for every outlet. What they keep is the search text and how many rows are open, both in one
 * shared hook, whose result is spread whole into the search field above the rows and the ending
 * below them.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint } from '@/components/kit/Words';
import { isOutletSelected, toggleOutletSelection } from '@/components/report/frame/outlet-scope';
import { SearchField } from '@/components/report/SearchField';
import { filterOutletOptions, type OutletOption } from '@/lib/organisation/outlet-options';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Both the first portion and the step: fifty outlets show 6, then 12, then 18.
 */
const AT_A_TIME = 6;

interface MultiOutletSelectorProps {
  outlets: readonly OutletOption[];
  /** Null is every outlet. */
  outletIds: readonly string[] | null;
  /**
   * Gets null from the "All outlets" button, and from a row whatever toggleOutletSelection
   * returns.
   */
  onOutlets(ids: readonly string[] | null): void;
}

/** Which outlets are in the figures. One always stays. */
export function MultiOutletSelector({ outlets, outletIds, onOutlets }: MultiOutletSelectorProps) {
  // Counted over `outlets` and not over `outletIds`, so a selected id that isn't in the list can't
  // inflate "2 of 5 selected" or unlock the last row.
  const included = outlets.filter(({ id }) => isOutletSelected(outletIds, id));
  // Compares counts, so a selection that names each outlet also counts as all, not just null.
  const isAll = included.length === outlets.length;
  const list = useOutletList(outlets);
  return (
    <View role="group" aria-label="Analysis outlets" style={styles.block}>
      <Head title="Analysis outlets" detail={`${included.length} of ${outlets.length} selected`}>
        <Button
          variant="ghost"
          size="sm"
          title="All outlets"
          accessibilityLabel="Select all outlets"
          disabled={isAll}
          onPress={() => onOutlets(null)}
        />
      </Head>
      <OutletSearch {...list} total={outlets.length} label="Search analysis outlets" />
      {list.shown.map(({ id, name }) => {
        const isIncluded = isOutletSelected(outletIds, id);
        const state = isIncluded ? 'Included' : 'Excluded';
        // The last included row is locked, which is how the selection can't be emptied from here.
        // With one of three outlets included, that row is disabled while the other two can still
        // be added.
        return (
          <CheckRow
            key={id}
            label={name}
            hint={state}
            accessibilityLabel={`${name}. ${state} from dashboard analytics`}
            checked={isIncluded}
            disabled={isIncluded && included.length === 1}
            onChange={() => onOutlets(toggleOutletSelection(outlets, outletIds, id))}
          />
        );
      })}
      <ListEnd {...list} />
      {included.length === 1 ? <Hint>At least one outlet must remain in the analysis.</Hint> : null}
    </View>
  );
}

interface OutletSelectorProps {
  outlets: readonly OutletOption[];
  outletId: string | null;
  onOutlet(id: string | null): void;
}

export function OutletSelector({ outlets, outletId, onOutlet }: OutletSelectorProps) {
  const list = useOutletList(outlets, outletId);
  // An id that isn't among the outlets finds nothing. The heading and the radio rows both go by
  // this result, so they fall back to "All outlets" together.
  const selected = outlets.find(({ id }) => id === outletId);
  // One builder for the null row and the outlets, so the same comparison decides what is checked
  // and one row at most can be.
  const option = (id: string | null, name: string) => {
    const checked = id === (selected?.id ?? null);
    return (
      <RadioRow
        key={id}
        label={name}
        icon={checked ? 'checkmark' : undefined}
        checked={checked}
        onPress={() => onOutlet(id)}
      />
    );
  };
  // The "All outlets" row stands outside the searched list and stays within reach whatever is
  // typed.
  return (
    <View style={styles.block}>
      <Head title="Outlet scope" detail={selected?.name ?? 'All outlets'} />
      <OutletSearch {...list} total={outlets.length} label="Search outlets" />
      <RadioRows label="Outlet scope">
        {option(null, 'All outlets')}
        {list.shown.map(({ id, name }) => option(id, name))}
      </RadioRows>
      <ListEnd {...list} />
    </View>
  );
}

/** A few at a time: an organisation may have fifty. */
function useOutletList(outlets: readonly OutletOption[], selectedId: string | null = null) {
  const [search, setSearch] = useState('');
  const [limit, setLimit] = useState(AT_A_TIME);
  const found = filterOutletOptions(outlets, search, selectedId);
  // `typed` feeds the field unchanged, because a trimmed value would swallow the space between two
  // words; `search` is the trimmed text for the message. With 14 found, 6 show and 8 remain; one
  // step later 12 and 2; then the limit is 18 and Math.max keeps the rest at 0 instead of -4.
  return {
    search: search.trim(),
    typed: search,
    onSearch(text: string) {
      setSearch(text);
      // A new text starts from the first portion again, however far the former list was opened.
      setLimit(AT_A_TIME);
    },
    shown: found.slice(0, limit),
    remaining: Math.max(0, found.length - limit),
    onMore: () => setLimit(limit + AT_A_TIME),
  };
}

/**
 * Taken from the hook, so a field added there reaches both helpers without a second declaration.
 */
type OutletList = ReturnType<typeof useOutletList>;

const OutletSearch = ({ typed, onSearch, total, label }: OutletList & { total: number; label: string }) => (
  <SearchField
    value={typed}
    onChangeText={onSearch}
    placeholder={`Search ${total} outlets`}
    accessibilityLabel={label}
    clearLabel="Clear outlet search"
    style={styles.search}
  />
);

function ListEnd({ search, shown, remaining, onMore }: OutletList) {
  // The limit never falls below AT_A_TIME, so nothing shown means nothing found, not a list cut to
  // zero.
  if (shown.length === 0) return <Hint>{`No outlets match "${search}". Try another name.`}</Hint>;
  return remaining > 0 ? (
    <Button
      variant="ghost"
      title={`Show more (${remaining})`}
      accessibilityLabel={`Show more outlets. ${remaining} remaining`}
      onPress={onMore}
    />
  ) : null;
}

function Head({ title, detail, children }: { title: string; detail: string; children?: ReactNode }) {
  const colors = useThemeColor();
  return (
    <View style={styles.head}>
      <View style={styles.words}>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <Hint>{detail}</Hint>
      </View>
      {children}
    </View>
  );
}

/**
 * `minWidth: 0` lets the words shrink beside the button, where a long outlet name would otherwise
 * push it out.
 */
const styles = StyleSheet.create({
  block: { gap: 8 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  words: { flex: 1, minWidth: 0 },
  search: { minHeight: 46 },
});
