/*
 * Builds the three share entries for a statement: PDF, plain text and CSV. The exporters share one
 * signature, so a single wrapper can give each its disabled state, its press handler and its error
 * toast.
 */
import type { AnchoredMenuItem } from '@/components/kit';
import { showErrorToast } from '@/components/overlays/toast';
import type { CustomerStatement } from '@/lib/receivables/statement';
import {
  customerStatementCsv,
  customerStatementHtml,
  customerStatementText,
  type StatementHeader,
  statementFileName,
} from '@/lib/receivables/statement/exports';
import { messageOr } from '@/lib/values/error-message';
import { shareText } from '@/platform/files/share-text';
import { reportExportService } from '@/services/documents';

/**
 * The resolved value is ignored, so an exporter has to reject for the user to be told of a
 * failure.
 */
type Export = (statement: CustomerStatement, header: StatementHeader) => Promise<unknown>;

const saveCsv: Export = async (statement, header) =>
  reportExportService.exportCsv({
    fileName: statementFileName(header, statement),
    content: customerStatementCsv(statement, header),
  });

const shareCopy: Export = async (statement, header) =>
  shareText({ title: `Statement for ${header.name}`, text: customerStatementText(statement, header) });

/**
 * The shared file name has its .csv ending swapped for .pdf. A result that is not ok is thrown, so
 * that it reaches the toast, unless the user cancelled, which passes silently.
 */
const shareCustomerStatementPdf: Export = async (statement, header) => {
  const fileName = statementFileName(header, statement).replace(/\.csv$/, '.pdf');
  const html = customerStatementHtml(statement, header);
  const result = await reportExportService.exportPdf({ fileName, html, orientation: 'portrait' });
  if (!result.ok && !result.cancelled) throw new Error(result.error || 'PDF sharing is not available on this device.');
};

/** Switched off until the whole statement is there. */
export function statementExportItems(
  statement: CustomerStatement | undefined,
  header: StatementHeader,
): AnchoredMenuItem[] {
  const running = (work: Export) => ({
    disabled: !statement,
    // The statement is tested again here, which narrows its type and makes a press without one do
    // nothing.
    onPress: () =>
      statement &&
      work(statement, header).catch((error) => showErrorToast(messageOr(error, 'Could not export the statement'))),
  });
  return [
    { key: 'pdf', label: 'Customer copy (PDF)', icon: 'document-text-outline', ...running(shareCustomerStatementPdf) },
    { key: 'text', label: 'Customer copy (text)', icon: 'share-outline', ...running(shareCopy) },
    { key: 'credit-history', label: 'Accountant CSV', icon: 'download-outline', ...running(saveCsv) },
  ];
}
