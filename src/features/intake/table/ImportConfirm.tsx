/*
 * Asks for a last confirmation before rows are published, for a first import and for a retry
 * alike. The review supplies the counts and the price warning, the stock questions can hold the
 * button back, and confirming returns the retry ids to the caller, which does the publishing.
 */
import { Text } from '@/components/base/Text';
import { type CatalogCheck, catalogCheckNote } from '@/lib/intake/catalog-check';
import { intakeImportPrompt } from '@/lib/intake/import-results';
import type { BulkReview } from '@/lib/intake/review';
import { moneyWithSign } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { IntakeDialog, WorkbenchButton, type WorkbenchStyles } from '../kit';
import { ImportedStock, useImportedStock } from '../questions/ImportedStock';

interface ImportConfirmProps {
  open: boolean;
  retryIds: readonly string[] | null;
  onClose: () => void;
  onConfirm: (retryIds: readonly string[] | null) => void;
  styles: Pick<WorkbenchStyles, 'body' | 'muted'>;
  review: BulkReview;
  catalogCheck: Pick<CatalogCheck, 'localOnly'> | null;
}

/**
 * The question is mounted only while open, so its hooks start afresh each time and do no work
 * while it is closed.
 */
export const ImportConfirm = ({ open, ...props }: ImportConfirmProps) => (open ? <Question {...props} /> : null);

/**
 * The rest of the props, onClose and onConfirm, are gathered under `on`.
 */
function Question({ retryIds, styles, review, catalogCheck, ...on }: Omit<ImportConfirmProps, 'open'>) {
  const stock = useImportedStock(review.ready);
  // Null ids mean a first import and count as 0 retries. The title tests for null rather than
  // length, so an empty list would still read as a retry.
  const { message, button } = intakeImportPrompt(review.ready.length, retryIds?.length ?? 0);
  const placeholders = review.placeholderPrices.length;
  const note = catalogCheckNote(catalogCheck?.localOnly ?? false);
  // The button stays disabled while stock.isOpen holds. The sign in the price note comes from the
  // first such row's currency.
  return (
    <IntakeDialog title={retryIds ? 'Retry failed rows' : 'Ready to import'} onClose={on.onClose}>
      <Text style={styles.body}>{message}</Text>
      <ImportedStock {...stock} />
      {placeholders ? (
        <Text style={styles.muted}>
          {`${placeholders} rows use a ${moneyWithSign(editorCurrencySign(review.placeholderPrices[0]?.currency), 1)} selling price. Check that this is intentional.`}
        </Text>
      ) : null}
      {note ? <Text style={styles.muted}>{note}</Text> : null}
      <Text style={styles.muted}>
        An internet connection is required to publish. Your draft stays on this device if the connection drops.
      </Text>
      <WorkbenchButton title={button} disabled={stock.isOpen} onPress={() => on.onConfirm(retryIds)} />
    </IntakeDialog>
  );
}
