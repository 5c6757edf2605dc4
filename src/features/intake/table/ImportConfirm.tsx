import { Text } from '@/components/base/Text';
import { type CatalogCheck, catalogCheckNote } from '@/lib/intake/catalog-check';
import { intakeImportPrompt } from '@/lib/intake/import-results';
import { readMoney } from '@/lib/intake/money';
import type { BulkReview } from '@/lib/intake/review';
import { moneyWithSign } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { IntakeDialog, WorkbenchButton, type WorkbenchStyles } from '../kit';
import { StockPlace } from '../questions/StockPlace';
import { useWorkbenchState } from '../workbench';

interface ImportConfirmProps {
  open: boolean;
  retryIds: readonly string[] | null;
  onClose: () => void;
  onConfirm: (retryIds: readonly string[] | null) => void;
  styles: Pick<WorkbenchStyles, 'body' | 'muted'>;
  review: BulkReview;
  catalogCheck: Pick<CatalogCheck, 'localOnly'> | null;
  /** The merchant chose to start without stock. */
  openingStockOff: boolean;
}

export function ImportConfirm({
  open,
  retryIds,
  styles,
  review,
  catalogCheck,
  openingStockOff,
  ...on
}: ImportConfirmProps) {
  const storeName = useWorkbenchState((state) => state.storeName);
  if (!open) return null;
  const { message, button } = intakeImportPrompt(review.ready.length, retryIds?.length ?? 0);
  const hasStock = review.ready.some(({ stockQty }) => (readMoney(stockQty) ?? 0) > 0);
  const placeholders = review.placeholderPrices.length;
  const note = catalogCheckNote(catalogCheck?.localOnly ?? false);
  return (
    <IntakeDialog title={retryIds ? 'Retry failed rows' : 'Ready to import'} onClose={on.onClose}>
      <Text style={styles.body}>{message}</Text>
      {hasStock ? (
        <Text style={styles.body}>
          {openingStockOff
            ? 'The quantities stay out: under Stock, step by step, you chose to start without stock.'
            : `Opening stock will be added once, in the selected units, at ${storeName ?? 'your current outlet'}.`}
        </Text>
      ) : null}
      {hasStock && !openingStockOff ? <StockPlace rows={review.ready} /> : null}
      {placeholders ? (
        <Text style={styles.muted}>
          {`${placeholders} rows use a ${moneyWithSign(editorCurrencySign(review.placeholderPrices[0]?.currency), 1)} selling price. Check that this is intentional.`}
        </Text>
      ) : null}
      {note ? <Text style={styles.muted}>{note}</Text> : null}
      <Text style={styles.muted}>
        An internet connection is required to publish. Your draft stays on this device if the connection drops.
      </Text>
      <WorkbenchButton title={button} onPress={() => on.onConfirm(retryIds)} />
    </IntakeDialog>
  );
}
