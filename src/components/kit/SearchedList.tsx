import { type ReactElement, startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { FlatList, type FlatListProps } from 'react-native';
import { Subject } from '../base/use-meant-press';

interface SearchedListProps<Row>
  extends Omit<
    FlatListProps<Row>,
    'data' | 'extraData' | 'keyExtractor' | 'renderItem' | 'ListEmptyComponent' | 'onEndReached'
  > {
  rows: readonly Row[];
  /** Names what the rows answer. With another one the list begins again at its top. */
  search: unknown;
  /** Left out, a row is known by its place: for rows whose order stays. */
  keyOf?(row: Row): string;
  renderRow(row: Row): ReactElement;
  /** As many as the window shows. */
  initialNumToRender: number;
  empty?: ReactElement;
  onEndReached?(): void;
}

interface Found<Row> extends Pick<SearchedListProps<Row>, 'search' | 'rows' | 'renderRow'> {
  /** What still stands out of sight. */
  last: Pick<Found<Row>, 'rows' | 'renderRow'> | null;
}

/** More than a list draws before it is scrolled. */
const PLACES = 100;

/**
 * A list under a search, as quick as it is typed. What a letter finds takes the places of the last rows, which costs far
 * less than new ones, and what is out of sight follows after the frame. Within a search a row keeps its key, and so the
 * focus, wherever it moves.
 */
export function SearchedList<Row>(props: SearchedListProps<Row>) {
  const { rows, search, keyOf, renderRow, empty, onEndReached, ...list } = props;
  const inSight = list.initialNumToRender * (list.numColumns ?? 1);
  const [found, setFound] = useState<Found<Row>>({ search, rows, renderRow, last: null });
  if (found.search !== search) setFound({ search, rows, renderRow, last: found.last ?? found });
  const { last } = found;
  useEffect(() => {
    if (last) startTransition(() => setFound((now) => ({ ...now, last: null })));
  }, [last]);

  const scroller = useRef<FlatList<Row>>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the search is the reason to scroll
  useLayoutEffect(() => scroller.current?.scrollToOffset({ offset: 0, animated: false }), [search]);

  // A screen makes a new one with every letter, and the list would ask for all its rows again.
  const reachEnd = useRef(onEndReached);
  useLayoutEffect(() => {
    reachEnd.current = onEndReached;
  });

  const places = new Map(keyOf && found.rows.slice(0, PLACES).map((row, place) => [keyOf(row), `place ${place}`]));
  const keyAt = (row: Row, place: number) => {
    const key = keyOf ? keyOf(row) : String(place);
    return places.get(key) ?? key;
  };
  return (
    <FlatList
      keyboardShouldPersistTaps="handled"
      {...list}
      ref={scroller}
      data={rows}
      keyExtractor={keyAt}
      renderItem={({ item, index }) => {
        const before = index < inSight ? undefined : last?.rows[index];
        return before && last ? (
          <DrawnRow row={before} subject={keyOf?.(before)} draw={last.renderRow} />
        ) : (
          <DrawnRow row={item} subject={keyOf?.(item)} draw={renderRow} />
        );
      }}
      ListEmptyComponent={rows.length > 0 ? null : empty}
      onEndReached={() => reachEnd.current?.()}
    />
  );
}

/** A component, so that it is remembered: the list asks for all its rows again with every letter typed above it. */
function DrawnRow<Row>({ row, subject, draw }: { row: Row; subject?: string; draw(row: Row): ReactElement }) {
  return <Subject value={subject}>{draw(row)}</Subject>;
}
