/*
 * Draws a report without knowing its fields in advance. The keys of the first row become the
 * columns, and the ending of a key decides whether it is hidden or shown as money. Rows, title and
 * money format come from the report hook.
 */
import { CC_ARTIFACT_META } from '@/lib/reports/merchant/library';
import { isCcReportId } from '@/lib/reports/merchant/query';
import { formatCount } from '@/lib/text/count';
import { figureColumn, wordsColumn } from '../text-columns';
import type { MerchantReportScreenProps } from './MerchantReportArtifactScreen';
import { MerchantReportFrame } from './MerchantReportFrame';
import { useMerchantCcReport } from './use-merchant-cc-report';

type Row = Record<string, unknown>;

/**
 * 'net_sales_cents' becomes 'Net sales': the unit goes, as the cell already shows it.
 */
const titleOf = (key: string) => {
  const words = key.replace(/_(cents|pct)$/, '').replaceAll('_', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
};

/** A report as the server gives it: a column for each of its fields. */
export function PlainReportScreen({
  reportId,
  onBack,
  initialAgentId,
  lockToSessionOutlet,
}: MerchantReportScreenProps) {
  const report = useMerchantCcReport(reportId, { initialAgentId, lockToSessionOutlet });
  const rows = report.data?.rows ?? [];
  // The first row speaks for all: a field found only in later rows gets no column, and without
  // rows there are no columns.
  const keys = Object.keys(rows[0] ?? {}).filter((key) => !key.endsWith('_id'));
  // The type is tested again for each cell, so null in a column of figures gives '' and not a
  // zero.
  const textOf = (key: string) => (row: Row) => {
    const value = row[key];
    if (typeof value !== 'number') return String(value ?? '');
    return key.endsWith('_cents') ? report.money(value) : formatCount(value);
  };
  // An unknown report id makes this false, which is why the title below falls back with || and not
  // with ??.
  const title = report.data?.title ?? (isCcReportId(reportId) && CC_ARTIFACT_META[reportId].title);
  return (
    <MerchantReportFrame<Row>
      report={report}
      title={title || 'Report'}
      onBack={onBack}
      columns={keys.map((key) =>
        typeof rows[0]?.[key] === 'number'
          ? figureColumn(key, titleOf(key), textOf(key))
          : wordsColumn(key, titleOf(key), textOf(key)),
      )}
      rows={rows}
      keyExtractor={(row) => JSON.stringify(row)}
    />
  );
}
