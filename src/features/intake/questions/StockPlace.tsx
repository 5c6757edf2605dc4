/*
 * Finds out where opening stock goes and keeps the answer among the draft's wizard decisions. The
 * hook brings together the outlet's places, the decision so far and the places that the rows name,
 * and `isOpen` tells whether an answer is still missing. The component draws that result: a
 * warning when the places couldn't be read, nothing when there is nothing to ask or tell,
 * otherwise the chips. A choice goes out through `decideStock` and comes back as `chosenId`.
 */
import { useEffect } from 'react';
import { View } from 'react-native';
import { useServerData } from '@/components/data';
import { Banner, Button, Card, FilterChip } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { findPlace, withFloor } from '@/lib/intake/opening-stock';
import type { BulkProductRow } from '@/lib/intake/row';
import { loadImportPlaces } from '@/services/stock/opening-places';
import { useWorkbenchStyles } from '../kit';
import { useOpenDraft, useWorkbench, useWorkbenchState } from '../workbench';

/** Where the opening stock of these products goes, unless their list names a place that the outlet has. */
export function useStockPlace(rows: readonly BulkProductRow[]) {
  const workbench = useWorkbench();
  const storeId = useWorkbenchState((state) => state.storeId);
  const { stockPlace, stockOutlet } = useOpenDraft().state.wizard.decisions;
  // The outlet is part of the key, so the places of one are not taken for those of another.
  const places = useServerData(rows.length && storeId ? `import-places:${storeId}` : null, () =>
    loadImportPlaces(storeId ?? ''),
  );
  const known = places.data ?? [];
  const [only, another] = known;
  // A place chosen at another outlet doesn't count here, so after a change of outlet the question
  // opens again.
  const chosenId = stockOutlet === storeId ? stockPlace : undefined;
  // An outlet with a single place needs no question, so that place is decided at once. The check
  // of `chosenId` keeps an earlier choice and stops the effect from deciding again.
  useEffect(() => {
    if (only && !another && storeId && !chosenId) workbench.decideStock({ stockPlace: only.id, stockOutlet: storeId });
  }, [workbench, only, another, storeId, chosenId]);
  const isNamed = ({ openingStockLocation: named }: BulkProductRow) => findPlace(known, named) !== undefined;
  return {
    rows,
    places,
    chosenId,
    choose: (id: string) => workbench.decideStock({ stockPlace: id, stockOutlet: storeId ?? undefined }),
    /** Somebody has to say it first, or it isn't known yet whether. */
    isOpen: !chosenId && !places.error && storeId !== null && !rows.every(isNamed),
  };
}

export function StockPlace({ rows, places, chosenId, choose }: ReturnType<typeof useStockPlace>) {
  const styles = useWorkbenchStyles();
  const storeName = useWorkbenchState((state) => state.storeName) ?? 'this outlet';
  const known = places.data ?? [];
  const [only, another] = known;
  // Names are judged only once places are known; before that each would look wrong. Repeats stay
  // in, and the `Set` below counts the different ones: "Shed" twice brings no "and the like".
  const unknown = rows.flatMap(({ openingStockLocation: named }) =>
    known.length && named.trim() && !findPlace(known, named) ? [named.trim()] : [],
  );
  const chips = (offered: typeof known) =>
    offered.map(({ id, label }) => (
      <FilterChip key={id} label={label} selected={id === chosenId} onPress={() => choose(id)} />
    ));
  // When a later reading fails but older places are still at hand, those are offered as usual.
  if (places.error && !places.data) {
    // Once a place is chosen, only that one may be offered here. If it isn't the floor, no chip is
    // left and just the retry remains.
    const offered = withFloor([]).filter(({ id }) => !chosenId || id === chosenId);
    return (
      <Banner tone="warning" title={`The places of ${storeName} couldn’t be read.`}>
        {offered.length > 0 ? <Hint>Choose the floor, or try again.</Hint> : null}
        <View style={[styles.wrap, { marginTop: 6 }]}>
          {chips(offered)}
          <Button size="sm" variant="outline" title="Try again" onPress={places.retry} />
        </View>
      </Banner>
    );
  }
  // With one place there is nothing to choose, but the card still appears when the list names a
  // place the outlet lacks, to tell where such goods go.
  if (!another && !unknown.length) return null;
  return (
    <Card style={{ gap: 8 }}>
      <Label>{`Where at ${storeName} is it?`}</Label>
      <View style={styles.wrap}>{chips(known)}</View>
      {unknown[0] ? (
        <Hint>
          {`Your list says “${unknown[0]}”${new Set(unknown).size > 1 ? ' and the like' : ''}, which is no place of ${storeName}. ${another ? 'Such goods go to the one you choose.' : `Such goods go to its ${only?.label.toLowerCase() ?? 'floor'}.`}`}
        </Hint>
      ) : null}
    </Card>
  );
}
