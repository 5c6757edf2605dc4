/*
 * Works out which rows of an import bring opening stock and which of those still need a place. The
 * hook narrows the rows step by step: those with stock, those whose stock isn't left out, those
 * without a place of their own. The component takes the hook's result, so its text and the
 * caller's check of `isOpen` rest on the same rows.
 */
import { Text } from '@/components/base/Text';
import { noStockText, stocked } from '@/lib/intake/opening-stock';
import type { BulkProductRow } from '@/lib/intake/row';
import { isStockOff } from '@/lib/intake/row-problems';
import { useWorkbenchStyles } from '../kit';
import { useStockOff, useWorkbenchState } from '../workbench';
import { StockPlace, useStockPlace } from './StockPlace';

/** The stock that an import of these rows books. While its place is open, the import waits. */
export function useImportedStock(ready: readonly BulkProductRow[]) {
  const isOff = useStockOff();
  const counted = stocked(ready);
  const booked = counted.filter((row) => !isStockOff(row, isOff));
  // A row that carries a place from an earlier choice isn't asked about again.
  const place = useStockPlace(booked.filter(({ stockChoice }) => !stockChoice?.stockPlace));
  return { counted, booked, place, isOpen: place.rows.length > 0 && place.isOpen };
}

/** Says beforehand what an import books as stock, and asks where it lies. */
export function ImportedStock({ counted, booked, place }: ReturnType<typeof useImportedStock>) {
  const styles = useWorkbenchStyles();
  const keepsStock = useWorkbenchState((state) => state.keepsStock);
  const storeName = useWorkbenchState((state) => state.storeName);
  // With 5 rows booked and 3 still in question, 2 go where they were placed before.
  const placed = booked.length - place.rows.length;
  // Counts left-out stock too, so the reason is told even when nothing is booked.
  if (!counted.length) return null;
  const isLeftOut = counted.length > booked.length;
  const leftOut = `${booked.length ? 'The other' : 'The'} quantities stay out`;
  // Parts that don't apply are false and drop out before joining. The last two exclude each other
  // through `keepsStock`.
  const told = [
    place.rows.length > 0 &&
      `Opening stock will be added once, in the selected units, at ${storeName ?? 'your current outlet'}.`,
    placed > 0 && `${placed} left over from an earlier list ${placed === 1 ? 'goes' : 'go'} where you chose for it.`,
    isLeftOut && keepsStock && `${leftOut}: under Stock, step by step, you chose to start without stock.`,
    isLeftOut && !keepsStock && `${noStockText(storeName)} ${leftOut}.`,
  ];
  return (
    <>
      <Text style={styles.body}>{told.filter(Boolean).join(' ')}</Text>
      {place.rows.length ? <StockPlace {...place} /> : null}
    </>
  );
}
