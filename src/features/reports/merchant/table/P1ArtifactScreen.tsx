/*
 * Reads a report by its id and shows it in MerchantReportTable with the columns of that id. A few
 * ids replace one part: what a press on a row does, how the rows are drawn, or how they are
 * printed. For all others undefined is passed, which leaves the table's own behaviour in place.
 */
import { MerchandisingPhotoGrid } from '@/components/field/photos/MerchandisingPhotoGrid';
import { galleryTilesFromApiRows } from '@/lib/field/activity-reports';
import { scoreboardLedgerHref } from '@/lib/field/ledger-drill';
import { agingPdfHtml } from '@/lib/reports/merchant/table/aging-page';
import { reportColumnsOf } from '@/lib/reports/merchant/table/columns';
import { useFieldLedger } from '../field/use-field-ledger';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { useMerchantCcReport } from '../use-merchant-cc-report';
import { MerchantReportTable } from './MerchantReportTable';
import type { ReportPage } from './report-page';

/**
 * Takes just the rows and the note from the page; figures, columns and orientation are not used.
 * The coverage label stands before the note, and a missing one leaves no separator.
 */
const agingPage = ({ report, rows, note }: ReportPage) =>
  agingPdfHtml(rows, report.data?.currency ?? '', [report.data?.coverage?.label, note].filter(Boolean).join(' · '));

/** One of the many reports that are a plain table of the server's rows. */
export function P1ArtifactScreen({ reportId, onBack, ...options }: MerchantReportScreenProps) {
  const report = useMerchantCcReport(reportId, options);
  const openLedger = useFieldLedger(report);
  const { from, to } = report.data?.range ?? {};
  // A range of a single day passes that day on to the ledger, a longer one passes null. Before
  // there is data both ends are undefined, and so is the date.
  const date = from === to ? from : null;
  return (
    <MerchantReportTable
      {...{ report, onBack }}
      columns={reportColumnsOf(reportId)}
      onRowPress={
        openLedger && reportId === 'agent_visits'
          ? ({ agent_id }) => openLedger(scoreboardLedgerHref({ agent_id, date }))
          : undefined
      }
      drawRows={
        reportId === 'field_merchandising_gallery'
          ? (rows) => <MerchandisingPhotoGrid tiles={galleryTilesFromApiRows(rows)} />
          : undefined
      }
      pageHtml={reportId === 'credit_aging' ? agingPage : undefined}
    />
  );
}
