import { useEffect } from 'react';
import { View } from 'react-native';
import { useServerData } from '@/components/data';
import { Banner, Button, Card, FilterChip } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { findPlace } from '@/lib/intake/opening-stock';
import type { BulkProductRow } from '@/lib/intake/row';
import { loadImportPlaces } from '@/services/stock/opening-places';
import { useWorkbenchStyles } from '../kit';
import { useOpenDraft, useWorkbench, useWorkbenchState } from '../workbench';

/** Where the opening stock of these products goes, unless their list names a place that the outlet has. */
export function StockPlace({ rows }: { rows: readonly BulkProductRow[] }) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const storeId = useWorkbenchState((state) => state.storeId);
  const storeName = useWorkbenchState((state) => state.storeName) ?? 'this outlet';
  const { stockPlace, stockOutlet } = useOpenDraft().state.wizard.decisions;
  const places = useServerData(storeId && `import-places:${storeId}`, () => loadImportPlaces(storeId ?? ''));
  const known = places.data ?? [];
  const [only, another] = known;
  const isAnswered = Boolean(stockPlace) && stockOutlet === storeId;
  useEffect(() => {
    if (only && !another && storeId && !isAnswered)
      workbench.decideStock({ stockPlace: only.id, stockOutlet: storeId });
  }, [workbench, only, another, storeId, isAnswered]);
  const unknown = rows.flatMap(({ openingStockLocation: named }) =>
    known.length && named.trim() && !findPlace(known, named) ? [named.trim()] : [],
  );
  if (places.error && !places.data)
    return (
      <Banner tone="warning" title={`The places of ${storeName} couldn’t be read.`}>
        <Button size="sm" variant="outline" title="Try again" onPress={places.retry} />
      </Banner>
    );
  if (!another && !unknown.length) return null;
  return (
    <Card style={{ gap: 8 }}>
      <Label>{`Where at ${storeName} is it?`}</Label>
      <View style={styles.wrap}>
        {known.map(({ id, label }) => (
          <FilterChip
            key={id}
            label={label}
            selected={stockOutlet === storeId && id === stockPlace}
            onPress={() => workbench.decideStock({ stockPlace: id, stockOutlet: storeId ?? undefined })}
          />
        ))}
      </View>
      {unknown[0] ? (
        <Hint>
          {`Your list says “${unknown[0]}”${new Set(unknown).size > 1 ? ' and the like' : ''}, which is no place of ${storeName}. ${another ? 'Such goods go to the one you choose.' : `Such goods go to its ${only?.label.toLowerCase() ?? 'floor'}.`}`}
        </Hint>
      ) : null}
    </Card>
  );
}
