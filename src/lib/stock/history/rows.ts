/*
 * Turns API rows into what the list, the detail and the CSV export show. Each row is mapped once:
 * missing or unreadable fields get defaults, and the wording comes from the shared text helpers.
 * The export is then built from mapped rows, not from API rows, so it repeats the labels of the
 * screen.
 */
import { csvText } from '@/lib/documents/csv';
import { fold } from '@/lib/values/fold';
import {
  formatHistoryQty,
  historyBalanceLabel,
  historyDetailWho,
  historyReason,
  historyTitle,
  historyWhoLabel,
  UNKNOWN,
  withUnit,
} from './texts';
import type { Named, StockHistoryApiLine, StockHistoryApiRow, TransferStatus } from './types';

const STATUS_LABELS: Record<TransferStatus, string> = {
  in_transit: 'In transit',
  received: 'Received',
  cancelled: 'Cancelled',
};
const isStatus = (value: unknown): value is TransferStatus => typeof value === 'string' && value in STATUS_LABELS;

const placeName = (place: Named | null | undefined) => place?.name?.trim() || UNKNOWN;
const wayBetween = (from?: Named | null, to?: Named | null) => `${placeName(from)} → ${placeName(to)}`;
const productName = (line?: StockHistoryApiLine) => line?.product_name?.trim() || 'Product';
/**
 * Two ids differ only if both are known. A balance without a product or place id therefore still
 * matches a line.
 */
const differ = (a?: string | null, b?: string | null) => Boolean(a && b && a !== b);

/** A movement as the list and its detail show it. */
export function mapApiHistoryRow(row: StockHistoryApiRow) {
  const { from_location: from, to_location: to } = row;
  const type = row.type ?? 'adjustment';
  const quantityKind = row.quantity_kind ?? 'units';
  // Text that is no number gives NaN, and `|| 0` makes that 0, so no label is built from NaN.
  const quantity = Number(row.quantity) || 0;
  const status = isStatus(row.status) ? row.status : null;
  const productCount = Number(row.product_count) || 0;
  const placeBalances = row.place_balances ?? [];
  const lines = (row.lines ?? []).map((line) => {
    const moved = Number(line.quantity) || 0;
    // A line that left is shown as 4 but filed as -4, so that the two ends of a transfer cancel
    // out when the export's column is summed.
    return {
      name: productName(line),
      quantity: moved,
      filedQuantity: line.has_left ? -moved : moved,
      qtyLabel: withUnit(formatHistoryQty({ quantity: moved, type, quantityKind }), moved, line.unit),
      placeLabel: linePlaceLabel(row, line),
      onHandLabel: lineOnHandLabel(row, line),
    };
  });
  // These values are also joined into searchText below, so a label added here becomes searchable.
  // Two known ends give a way even if the row is no transfer; otherwise the first of place, goal
  // and origin is named.
  const labels = {
    productLabel: productCount === 1 ? productName(row.lines?.[0]) : `${productCount} products`,
    placeLabel: type === 'transfer' || (from && to) ? wayBetween(from, to) : placeName(row.place ?? to ?? from),
    whoLabel: historyWhoLabel(row),
    reasonLabel: historyReason(row.reason),
    statusLabel: status ? STATUS_LABELS[status] : '',
    balanceLabel: historyBalanceLabel(placeBalances),
  };
  // A unit goes with the row's quantity only if there is one product, since several may be counted
  // in different units. The search text gets ordinary spaces for no-break ones, or a typed "1 000"
  // would miss.
  return {
    ...labels,
    id: row.id ?? '',
    type,
    occurredAt: row.occurred_at ?? '',
    status,
    transferKind: row.transfer_kind ?? null,
    title: historyTitle(type, row.transfer_kind),
    quantity,
    quantityKind,
    qtyLabel: withUnit(
      formatHistoryQty({ quantity, type, quantityKind }),
      quantity,
      productCount === 1 ? row.lines?.[0]?.unit : undefined,
    ),
    detailWho: historyDetailWho(row),
    lines,
    placeBalances,
    searchText: fold([...Object.values(labels), ...lines.map(({ name }) => name)].join(' ').replaceAll('\u00a0', ' ')),
  };
}

export type StockHistoryRow = ReturnType<typeof mapApiHistoryRow>;

/**
 * Line ids are looked up among the row's own places, which carry the names. Without a match the
 * label stays empty, and the export then uses the row's place.
 */
function linePlaceLabel(row: StockHistoryApiRow, line: StockHistoryApiLine): string {
  const known = (id?: string | null) =>
    id ? [row.from_location, row.to_location, row.place].find((place) => place?.id === id) : undefined;
  if (line.from_location_id || line.to_location_id)
    return wayBetween(known(line.from_location_id), known(line.to_location_id));
  const place = known(line.location_id);
  return place ? placeName(place) : '';
}

/**
 * A transfer keeps the balances of both ends for the product. Other movements keep only the line's
 * own place.
 */
const lineOnHandLabel = (row: StockHistoryApiRow, line: StockHistoryApiLine) =>
  historyBalanceLabel(
    (row.place_balances ?? []).filter(
      (point) =>
        !differ(point.product_id, line.product_id) &&
        (row.type === 'transfer' || !differ(point.location_id, line.location_id)),
    ),
  );

/** One line for each product of each movement. */
export function buildStockHistoryCsv(rows: readonly StockHistoryRow[], when: (instant: string) => string): string {
  // A movement without lines adds nothing to the export. The cells must stay in the order of the
  // header below.
  const lines = rows.flatMap((row) => {
    const movement = [when(row.occurredAt), row.title, row.statusLabel];
    return row.lines.map((line) => [
      ...movement,
      line.placeLabel || row.placeLabel,
      line.name,
      line.filedQuantity,
      line.onHandLabel,
      row.whoLabel,
      row.id,
      row.reasonLabel,
    ]);
  });
  const header = [
    'When',
    'Movement',
    'Status',
    'Place',
    'Product',
    'Quantity',
    'On hand after',
    'By',
    'Document',
    'Reason',
  ];
  return csvText([header, ...lines]);
}
