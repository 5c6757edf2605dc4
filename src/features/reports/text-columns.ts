/*
 * Builds report columns whose one text function serves both the screen and the printed page, and
 * turns such columns into the HTML of that page.
 */
import type { ReactNode } from 'react';
import type { KpiItem } from '@/components/charts';
import type { ReportFrameColumn } from '@/components/report/frame';
import { buildStandardReportHtml } from '@/lib/documents/report-page';

/** A column that reads the same on the screen and on paper. */
export interface TextColumn<Row> extends ReportFrameColumn<Row> {
  /** Without it the column isn't printed. */
  text?: (row: Row) => string;
}

export const wordsColumn = <Row>(
  key: string,
  label: string,
  text: (row: Row) => string,
  flex = 1,
): TextColumn<Row> => ({ key, label, flex, text, render: text });

export const figureColumn = <Row>(
  key: string,
  label: string,
  text: (row: Row) => string,
  width = 104,
): TextColumn<Row> => ({
  key,
  label,
  width,
  align: 'right',
  text,
  render: text,
});

/**
 * Has no text, so reportPageHtml leaves the column out.
 */
export const drawnColumn = <Row>(
  key: string,
  label: string,
  render: (row: Row) => ReactNode,
  width: number,
): TextColumn<Row> => ({ key, label, width, align: 'right', render });

/**
 * Expects a percentage and not a fraction: 12.34 gives "12.3%".
 */
export const formatShare = (percent: number) => `${percent.toFixed(1)}%`;

interface ReportPage<Row> {
  title: string;
  subtitle: string;
  kpis: readonly KpiItem[];
  columns: readonly TextColumn<Row>[];
  rows: readonly Row[];
  footerNote?: string;
}

/**
 * The tiles become the summary cards. Columns without text are dropped by returning an empty array
 * to flatMap, and right is the one alignment passed on.
 */
export const reportPageHtml = <Row>({ kpis, columns, ...page }: ReportPage<Row>) =>
  buildStandardReportHtml({
    ...page,
    summaryCards: kpis,
    columns: columns.flatMap(({ label, text, align }) =>
      text ? [{ header: label, value: text, align: align === 'right' ? align : undefined }] : [],
    ),
  });
