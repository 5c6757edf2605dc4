/*
 * Shows a report in MerchantReportTable with the columns of its id, and prints channel_mix through
 * a page of its own. That page works on the rows the table hands over, already filtered, so its
 * total is that of the rows on the paper.
 */
import { reportChannelLabel } from '@/lib/reports/merchant/labels';
import { reportColumnsOf } from '@/lib/reports/merchant/table/columns';
import { sumCents } from '@/lib/sales/cents';
import type { MerchantReportScreenProps } from '../MerchantReportArtifactScreen';
import { useMerchantCcReport } from '../use-merchant-cc-report';
import { MerchantReportTable } from './MerchantReportTable';
import { type ReportPage, reportTableHtml } from './report-page';

/**
 * Limits the strip of figures alone: the printed table and its total take in further rows too.
 */
const CARDS = 4;

/** Channels beside each other, the first of them in the strip, with a line for all. */
function channelPage(page: ReportPage): string {
  const { rows, textOf } = page;
  // A missing or unreadable amount counts as 0, or a single NaN would spoil the whole sum.
  const net = sumCents(rows, (row) => Number(row.net_merchandise_cents) || 0);
  const visits = sumCents(rows, (row) => Number(row.visit_count) || 0);
  // The page is spread first so that the fields after it win. The total goes through textOf as a
  // row with one amount, so it is written like the cells above it.
  return reportTableHtml({
    ...page,
    columns: [
      { key: 'channel', label: 'Channel', width: 0 },
      { key: 'net_merchandise', label: 'Net', width: 0 },
      { key: 'visit_count', label: 'Visits', width: 0 },
    ],
    orientation: 'portrait',
    figures: rows.slice(0, CARDS).map((row) => ({
      label: reportChannelLabel(String(row.channel)),
      value: textOf(row, 'net_merchandise'),
    })),
    totalRow: ['Total', textOf({ net_merchandise_cents: net }, 'net_merchandise'), String(visits)],
    emptyText: 'No channel volume',
  });
}

/** What was sold, by product, channel or tender. */
export function StandardMerchantReportArtifactScreen({ reportId, ...options }: MerchantReportScreenProps) {
  const report = useMerchantCcReport(reportId, options);
  return (
    <MerchantReportTable
      report={report}
      columns={reportColumnsOf(reportId)}
      pageHtml={reportId === 'channel_mix' ? channelPage : undefined}
    />
  );
}
