/*
 * Offers up to two ways out for a row that matches a catalog product: importing it all the same,
 * or clearing the code that matched. The row's `catalogMatch` decides which are shown, and the
 * callbacks do the work.
 */
import { canIncludeMatch } from '@/lib/intake/buckets';
import type { BulkProductRow, CatalogMatch } from '@/lib/intake/row';
import { WorkbenchButton } from './WorkbenchButton';

interface CatalogFixProps {
  row: BulkProductRow;
  title: string;
  busy?: boolean;
  onInclude: (ids: string[]) => void;
  onClear: (ids: string[], by: CatalogMatch['by']) => void;
}

/** For a row whose product seems to be in the catalog already. */
export function CatalogFix({ row, title, busy = false, onInclude, onClear }: CatalogFixProps) {
  const { catalogMatch } = row;
  // Without a match there is nothing to settle, and reading `by` below relies on it.
  if (!catalogMatch) return null;
  const { by } = catalogMatch;
  // A match by name also ends up as 'barcode' here, but the button that uses the word isn't drawn
  // then, as there is no code to clear.
  const field = by === 'sku' ? 'SKU' : 'barcode';
  return (
    <>
      {canIncludeMatch(row) ? (
        <WorkbenchButton
          variant="secondary"
          title="Include anyway"
          accessibilityLabel={`Import ${title} although the catalog has a product that looks the same`}
          disabled={busy}
          onPress={() => onInclude([row.id])}
        />
      ) : null}
      {by === 'name' ? null : (
        <WorkbenchButton
          variant="secondary"
          title={`Clear ${field}`}
          accessibilityLabel={`Clear the ${field} of ${title} so the import gives it a new one`}
          disabled={busy}
          onPress={() => onClear([row.id], by)}
        />
      )}
    </>
  );
}
