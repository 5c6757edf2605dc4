/*
 * Shows one person's own field results for a chosen period, split into four packs that are read
 * together from local data. `fieldPeriodOf` turns the chosen range into dates, the loaders fill
 * one `Packs`, and `packOf` turns the selected pack into figures, lines and columns. The screen's
 * table and the exported page both take that one result, so they show the same numbers. Switching
 * packs only reshapes what is loaded, while a new range, store, user, timezone or business day
 * changes the key of the reading. Without a store, a user and the right to run visits, the key is
 * null.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import type { KpiItem } from '@/components/charts';
import { useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { MerchandisingPhotoGrid } from '@/components/field/photos/MerchandisingPhotoGrid';
import { EmptyState, FilterChip } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportFrame, useReportExport } from '@/components/report/frame';
import { canRunOwnVisits } from '@/lib/access/field-ops-grants';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import {
  type MerchandisingReportRow,
  type StockCountReportRow,
  tilesFromMerchandisingRows,
} from '@/lib/field/activity-reports';
import {
  FIELD_OWN_REPORT_COPY,
  type FieldOwnMetricRow,
  type FieldOwnReport,
  formatOwnFieldworkProductive,
  OWN_FIELDWORK_EMPTY_TITLE,
} from '@/lib/field/own-report';
import { formatCurrency } from '@/lib/money';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { displayNameOf } from '@/lib/text/person-name';
import {
  FIELD_REPORT_TABLES,
  loadFieldOwnReport,
  loadOwnMerchandisingReport,
  loadOwnStockCountReport,
} from '@/services/field/reports';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import { useAuthStore } from '@/stores/auth-store';
import { wordsColumn } from '../text-columns';
import { OwnFieldworkSummaryCard } from './OwnFieldworkSummaryCard';
import { fieldPeriodOf } from './period';

/**
 * An id is more than a chip's value: it picks the branch in `packOf`, the text in `EMPTY`, the
 * export's file name and the id of the column preferences. Renaming one changes all of these
 * together. `as const` keeps the ids literal, so `PackId` follows this list.
 */
const PACKS = [
  { id: 'fieldwork', label: 'Fieldwork' },
  { id: 'merchandising', label: 'Merchandising' },
  { id: 'photos', label: 'Shelf photos' },
  { id: 'stock_count', label: 'Stock Count' },
] as const;
type PackId = (typeof PACKS)[number]['id'];

/**
 * The four results of one reading. They come out of a single `Promise.all`, so a pack is never
 * present while another is still loading.
 */
interface Packs {
  report: FieldOwnReport;
  merchandising: MerchandisingReportRow[];
  counts: StockCountReportRow[];
  /**
   * Null when there is nothing to say. The panel shows it with the fieldwork pack alone.
   */
  olderSales: string | null;
}

type Money = (cents: number) => string;

/** A row of any pack, as it reads. */
interface Line {
  /**
   * Must differ between the rows of a pack, as the table uses it to tell them apart.
   */
  key: string;
  /**
   * Finished text by column key. Since no typed row survives here, one `Line` type serves every
   * pack, on screen and in the export.
   */
  cells: Readonly<Record<string, string>>;
}

/**
 * A column as it is declared, before its table exists: `text` reads a typed row, whereas the
 * finished column reads a `Line`. `width` is set against 160 in `tableOf`.
 */
interface Told<T> {
  key: string;
  label: string;
  width: number;
  text(row: T): string;
}

/**
 * The row type is named at each call, because the column lists below stand apart from any rows it
 * could be inferred from.
 */
const wide = <T,>(key: string, label: string, width: number, text: (row: T) => string): Told<T> => ({
  ...{ key, label, width, text },
});

/**
 * Writes every cell as text first, then makes columns that merely look that text up by key. Two
 * columns with the same key would therefore overwrite each other's cells. Widths become shares of
 * 160: 240 gives 1.5 and 130 gives 0.8125.
 */
const tableOf = <T,>(rows: readonly T[], columns: readonly Told<T>[], keyOf: (row: T) => string) => ({
  rows: rows.map((row) => ({
    key: keyOf(row),
    cells: Object.fromEntries(columns.map(({ key, text }) => [key, text(row)])),
  })),
  columns: columns.map(({ key, label, width }) =>
    wordsColumn<Line>(key, label, ({ cells }) => cells[key] ?? '', width / 160),
  ),
});

/**
 * Products and links use `||`, so an empty string reads as a dash too. The key `photoCount` is
 * also named in the export, which aligns that column to the right.
 */
const MERCHANDISING = [
  wide<MerchandisingReportRow>('recordedAt', 'Time', 130, (row) => row.recordedAt),
  wide<MerchandisingReportRow>('customerName', 'Stop', 160, (row) => row.customerName),
  wide<MerchandisingReportRow>('products', 'Products', 220, (row) => row.products || '—'),
  wide<MerchandisingReportRow>('photoCount', 'Photos', 70, (row) => String(row.photoCount)),
  wide<MerchandisingReportRow>('photoLinks', 'Links', 240, (row) => row.photoLinks || '—'),
];
/**
 * Each line shows its quantity as it was recorded; only the total in `packOf` is rounded. The
 * export looks for the key `qty` to align the column to the right.
 */
const COUNTS = [
  wide<StockCountReportRow>('recordedAt', 'Time', 130, (row) => row.recordedAt),
  wide<StockCountReportRow>('customerName', 'Stop', 160, (row) => row.customerName),
  wide<StockCountReportRow>('product', 'Product', 200, (row) => row.product),
  wide<StockCountReportRow>('qty', 'Qty', 70, (row) => String(row.qty)),
  wide<StockCountReportRow>('uom', 'UoM', 90, (row) => row.uom),
];
/**
 * A metric without a goal reads as a dash. Unlike the `||` above, `??` would leave an empty goal
 * label empty.
 */
const FIELDWORK = [
  wide<FieldOwnMetricRow>('label', 'Report', 180, (row) => row.label),
  wide<FieldOwnMetricRow>('actual', 'Yours', 220, (row) => row.actualLabel),
  wide<FieldOwnMetricRow>('goal', 'Target', 120, (row) => row.goalLabel ?? '—'),
  wide<FieldOwnMetricRow>('hint', 'Rule', 280, (row) => row.hint),
];

/**
 * The text for `photos` reaches only the exported page, because on screen that pack is given no
 * table and so no empty title.
 */
const EMPTY = {
  fieldwork: OWN_FIELDWORK_EMPTY_TITLE,
  merchandising: 'No merchandising activities in this period.',
  photos: 'No merchandising activities in this period.',
  stock_count: 'No stock counts in this period.',
};

/**
 * Starts from 0, so an empty list adds up to 0.
 */
const sumOf = <T,>(rows: readonly T[], of: (row: T) => number) => rows.reduce((total, row) => total + of(row), 0);

/**
 * Handles fieldwork and stock count by name and lets both merchandising and photos fall through to
 * the end, so a new pack without its own branch would show merchandising rows. `packs` is
 * undefined until the reading has data.
 */
function packOf(id: PackId, packs: Packs | undefined, money: Money) {
  if (id === 'fieldwork') {
    const { report } = packs ?? {};
    // Without a report there are no figures at all, whereas the other packs count their empty
    // lists and show zeros.
    const kpis: KpiItem[] = report
      ? [
          { key: 'stops', label: 'Stops', value: String(report.stops), icon: 'flag-outline' },
          {
            ...{ key: 'productive', label: 'Productive', icon: 'flash-outline' },
            value: formatOwnFieldworkProductive(report.productiveStops, report.stops),
          },
          { key: 'attendance', label: 'Attendance', value: `${report.attendancePct}%`, icon: 'sunny-outline' },
          {
            ...{ key: 'money', label: 'Van + collected', icon: 'cash-outline' },
            value: money(report.vanSaleCents + report.collectedCents),
          },
        ]
      : [];
    return { kpis, ...tableOf(report?.metrics ?? [], FIELDWORK, (row) => row.id) };
  }
  if (id === 'stock_count') {
    const rows = packs?.counts ?? [];
    // Rounded once, after adding, because fractions pick up a tail in floating point: 0.1 + 0.2
    // gives 0.30000000000000004.
    const quantity = roundBaseQuantity(sumOf(rows, ({ qty }) => qty));
    const kpis: KpiItem[] = [
      { key: 'lines', label: 'Lines', value: String(rows.length), icon: 'clipboard-outline' },
      { key: 'qty', label: 'Qty counted', value: String(quantity), icon: 'cube-outline' },
    ];
    // One activity can hold several counted lines, so its id alone would repeat. The same product
    // counted in two units within one activity stays two lines.
    return { kpis, ...tableOf(rows, COUNTS, (row) => `${row.activityId}:${row.productId}:${row.uom}`) };
  }
  // There is one row per activity, which is why the number of rows is the number of activities and
  // the activity's id is enough as a key.
  const rows = packs?.merchandising ?? [];
  const kpis: KpiItem[] = [
    { key: 'activities', label: 'Activities', value: String(rows.length), icon: 'camera-outline' },
    {
      ...{ key: 'products', label: 'Products', icon: 'pricetag-outline' },
      value: String(sumOf(rows, ({ productCount }) => productCount)),
    },
    {
      key: 'photos',
      label: 'Photos',
      value: String(sumOf(rows, ({ photoCount }) => photoCount)),
      icon: 'images-outline',
    },
  ];
  return { kpis, ...tableOf(rows, MERCHANDISING, (row) => row.activityId) };
}

/** What a sales rep did, for the rep alone. It all comes from this device. */
export function FieldOwnReportsPanel() {
  const store = useAuthStore((state) => state.selectedStore);
  const user = useAuthStore((state) => state.user);
  // A missing user or store becomes an empty id, which makes `isAllowed` false below.
  const userId = user?.id ?? '';
  const storeId = store?.id ?? '';
  const timezone = useStoreTimezone(storeId);
  // Part of the reading's key, so that a period ending today is read again when the business day
  // turns, even if nobody touches the filter.
  const today = useBusinessToday(timezone);
  const { can } = usePermission();
  const goBack = useSafeBackHandler('/(tabs)');
  const [rangeId, setRangeId] = useState('thisMonth');
  const [packId, setPackId] = useState<PackId>('fieldwork');
  const isAllowed = Boolean(storeId && userId && canRunOwnVisits(can));
  const money = (cents: number) => formatCurrency(cents, store?.currency_code);
  const reading = useLocalData(
    isAllowed ? [storeId, userId, rangeId, timezone, today].join(' ') : null,
    FIELD_REPORT_TABLES,
    async (): Promise<Packs> => {
      const period = { storeId, userId, timezone, ...fieldPeriodOf(rangeId, timezone) };
      // All time has an empty `fromDate`, which has no day to take bounds from, so the start is
      // passed as null.
      const startIso = period.fromDate ? storeLocalDayBounds(period.fromDate, timezone).startIso : null;
      // The four run side by side, and if one fails the whole reading fails; no pack is shown
      // beside a silently missing one.
      const [report, merchandising, counts, olderSales] = await Promise.all([
        loadFieldOwnReport({ ...period, currencyCode: store?.currency_code }),
        loadOwnMerchandisingReport(period),
        loadOwnStockCountReport(period),
        readOlderSalesNotice(storeId, startIso, timezone),
      ]);
      return { report, merchandising, counts, olderSales };
    },
  );
  const packs = reading.data;
  // Stands outside the reading, so choosing another chip needs no new load.
  const { kpis, rows, columns } = packOf(packId, packs, money);
  // Whether a stop was productive hangs on its sales; the other packs don't.
  const missing = packId === 'fieldwork' ? (packs?.olderSales ?? undefined) : undefined;
  const { title, subtitle } = FIELD_OWN_REPORT_COPY;
  const packLabel = PACKS.find(({ id }) => id === packId)?.label ?? '';
  // Worked out again for the export's period line, where an empty `fromDate` reads as "All time".
  const { fromDate, toDate } = fieldPeriodOf(rangeId, timezone);
  const exportMenu = useReportExport(
    // They are the rep's own figures.
    { canExport: true, denyExport: () => {} },
    packs
      ? {
          title,
          fileName: `my_reports_${packId}`,
          // A function, so the page is put together when it is called for and not on each render.
          html: () =>
            buildStandardReportHtml({
              title,
              subtitle,
              meta: [
                ['Sales rep', displayNameOf(user)],
                ['Pack', packLabel],
                ['Period', fromDate ? `${fromDate} to ${toDate}` : 'All time'],
              ],
              summaryCards: kpis,
              columns: columns.map(({ key, label, text }) => ({
                header: label,
                // A column's `text` is optional in its type, hence the fallback to an empty cell.
                value: (row: Line) => text?.(row) ?? '',
                align: key === 'photoCount' || key === 'qty' ? 'right' : undefined,
              })),
              rows,
              emptyText: EMPTY[packId],
              footerNote: missing,
            }),
        }
      : null,
  );
  // Photos get a grid as children in place of a table on screen, though their export still lists
  // the merchandising lines.
  const isPhotos = packId === 'photos';
  return (
    <ReportFrame<Line>
      {...{ title, subtitle, kpis }}
      onBack={goBack}
      columnPrefsId={isPhotos ? 'field_own_photos' : `field_own_${packId}`}
      standardDateFilter
      dateRangeId={rangeId}
      defaultDateRangeId="thisMonth"
      onDateRangeSelect={setRangeId}
      timezone={timezone}
      reading={isAllowed ? reading : undefined}
      syncMessage={missing}
      exportMenu={exportMenu ?? { items: [] }}
      {...(isPhotos || !isAllowed
        ? {}
        : { tableTitle: packLabel, columns, rows, keyExtractor: ({ key }: Line) => key, emptyTitle: EMPTY[packId] })}
      around={(figures) => (
        <>
          <View role="group" aria-label="My reports" style={styles.packs}>
            {PACKS.map(({ id, label }) => (
              <FilterChip key={id} label={label} selected={id === packId} onPress={() => setPackId(id)} />
            ))}
          </View>
          {figures}
        </>
      )}
      lead={packId === 'fieldwork' && packs ? <OwnFieldworkSummaryCard report={packs.report} money={money} /> : null}
    >
      {isPhotos && packs ? <MerchandisingPhotoGrid tiles={tilesFromMerchandisingRows(packs.merchandising)} /> : null}
      {isAllowed ? null : (
        <EmptyState icon="lock-closed-outline" title="These are the reports of whoever visits customers" />
      )}
    </ReportFrame>
  );
}

const styles = StyleSheet.create({
  packs: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
