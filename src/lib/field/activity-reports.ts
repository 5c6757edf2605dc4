/*
 * Flattens stored visit activities into table rows and photo tiles, and narrows those down for
 * display. The payload is read by small tolerant readers, so a missing or malformed part ends as
 * empty text, zero or an empty list. Merchandising goes from payload to row to tiles, and the
 * tiles leave out photos without a web address; a stock count gives one row per counted line.
 * Tiles can also be made from server rows, and both kinds share one shape so that the same filter
 * serves them.
 */
import { readRecord } from '@/lib/values/server-row';
import type { StockCountLine } from './activities';

// Turns what reps recorded on visits into the rows and photos of the reports. A spoilt record gives nothing.

export const FIELD_ACTIVITY_REPORT_COPY = {
  merchandisingTitle: 'Merchandising',
  merchandisingSubtitle: 'Products and photos from Stop Hub merchandising. Outlet / date.',
  stockTitle: 'Stock Count',
  stockSubtitle: 'Counted qty and UoM from Stop Hub stock count. Outlet / date.',
  ownMerchandisingSubtitle: 'Your merchandising only — products, photo count, and links.',
  ownStockSubtitle: 'Your stock counts only — product, qty, and UoM.',
  tableHint: 'Visit time is when the activity was saved. Visits stay Begin / End visit.',
  galleryTitle: 'Shelf photos',
  gallerySubtitle: 'Merchandising photos by outlet, date, Sales Rep, and stop. Tap a photo to see it in full. No AI.',
  ownGallerySubtitle: 'Your merchandising photos only. Tap a photo to see it in full.',
  customerShelfTitle: 'Shelf photos',
  customerShelfEmpty: 'No merchandising photos at this visit yet.',
} as const;

export interface FieldActivitySource {
  id: string;
  agentUserId: string;
  agentName: string;
  customerId: string | null;
  customerName: string;
  storeId?: string;
  storeName?: string;
  /** "YYYY-MM-DD HH:MM" */
  recordedAt: string;
  businessDate: string;
  /**
   * No function here looks at the type, so the caller has to pick the sources: a payload without
   * products or photos still gives a merchandising row, with both counts at 0.
   */
  activityType: string;
  payload: unknown;
}

interface Recorded {
  activityId: string;
  agentName: string;
  customerId: string | null;
  customerName: string;
  storeId: string;
  storeName: string;
  recordedAt: string;
  businessDate: string;
}

export interface MerchandisingPhotoTile extends Recorded {
  /** "<activity id>:<index>", unless the server names its own. */
  photoId: string;
  photoUrl: string;
  photoIndex: number;
  /**
   * Holds what the rows call agentUserId, and is what PhotoFilters.agentId is compared with.
   */
  agentId: string;
}

export interface MerchandisingReportRow extends Recorded {
  agentUserId: string;
  products: string;
  productCount: number;
  /**
   * Photos that only the rep's device can open count too, so this may be higher than the number of
   * tiles made from the row.
   */
  photoCount: number;
  photoLinks: string;
  photoUrls: string[];
}

export interface StockCountReportRow {
  activityId: string;
  agentUserId: string;
  agentName: string;
  customerName: string;
  productId: string;
  product: string;
  qty: number;
  uom: string;
  recordedAt: string;
  businessDate: string;
  storeName: string;
}

const UNNAMED_CUSTOMER = 'Stop';

const textOf = (value: unknown): string => (value == null ? '' : String(value).trim());
/**
 * '2' becomes 2, while null, blank text, 'two' and infinities all become 0, so an unreadable
 * quantity looks the same as a counted zero.
 */
const numberOf = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0);
/**
 * Blanks go before the entries are counted or numbered: ['a', ' ', null, 'b'] gives ['a', 'b'].
 */
const textsOf = (list: unknown): string[] => (Array.isArray(list) ? list.map(textOf).filter(Boolean) : []);

export const parseActivityPayload = (stored: unknown): Record<string, unknown> => readRecord(stored) ?? {};

/**
 * A Set keeps the order of first appearance, so ['b', 'a', 'b'] gives ['b', 'a'] and productCount
 * counts different products.
 */
export const merchandisingProductIds = (payload: unknown): string[] => [
  ...new Set(textsOf(parseActivityPayload(payload).product_ids)),
];

/** Also those that only the rep's own device can open. */
export const merchandisingPhotoUrls = (payload: unknown): string[] => textsOf(parseActivityPayload(payload).photo_urls);

export const isHttpPhotoUrl = (value: unknown): boolean => /^https?:\/\//i.test(textOf(value));

/**
 * Going through the report row gives both views the same fallbacks. Product names are not passed,
 * because a tile carries none.
 */
export const expandMerchandisingPhotos = (source: FieldActivitySource): MerchandisingPhotoTile[] =>
  tilesFromMerchandisingRows([expandMerchandisingRow(source)]);

/**
 * Filtering comes before numbering, so the index counts web photos and is not the place in the
 * payload: with a device photo first and two web photos after it, the tiles get 0 and 1.
 */
export const tilesFromMerchandisingRows = (rows: readonly MerchandisingReportRow[]): MerchandisingPhotoTile[] =>
  rows.flatMap((row) =>
    row.photoUrls.filter(isHttpPhotoUrl).map((photoUrl, photoIndex) => ({
      photoId: `${row.activityId}:${photoIndex}`,
      activityId: row.activityId,
      photoUrl,
      photoIndex,
      storeId: row.storeId,
      storeName: row.storeName,
      agentId: row.agentUserId,
      agentName: row.agentName,
      customerId: row.customerId,
      customerName: row.customerName,
      recordedAt: row.recordedAt,
      businessDate: row.businessDate,
    })),
  );

/**
 * Without a photo_id the id is put together as in tilesFromMerchandisingRows, with index 0 when
 * the server gives none. A blank customer id becomes null, as the tile type has it for a stop
 * without a customer.
 */
export const galleryTilesFromApiRows = (rows: readonly Readonly<Record<string, unknown>>[]): MerchandisingPhotoTile[] =>
  rows
    .filter((row) => isHttpPhotoUrl(row.photo_url))
    .map((row) => ({
      photoId: textOf(row.photo_id) || `${textOf(row.activity_id)}:${textOf(row.photo_index) || '0'}`,
      activityId: textOf(row.activity_id),
      photoUrl: textOf(row.photo_url),
      photoIndex: numberOf(row.photo_index),
      storeId: textOf(row.store_id),
      storeName: textOf(row.store_name),
      agentId: textOf(row.agent_id),
      agentName: textOf(row.agent_name),
      customerId: textOf(row.customer_id) || null,
      customerName: textOf(row.customer_name) || UNNAMED_CUSTOMER,
      recordedAt: textOf(row.recorded_at),
      businessDate: textOf(row.business_date),
    }));

export interface PhotoFilters {
  storeId?: string | null;
  agentId?: string | null;
  customerId?: string | null;
  fromDate?: string | null;
  toDate?: string | null;
}

/** A photo without a date belongs to every period. */
export function filterMerchandisingPhotos(
  tiles: readonly MerchandisingPhotoTile[],
  filters: PhotoFilters = {},
): MerchandisingPhotoTile[] {
  // Null, missing and blank filters all become '', which switches that condition off below.
  const [storeId, agentId, customerId] = [filters.storeId, filters.agentId, filters.customerId].map(textOf);
  // The first ten characters of "2025-03-11 08:30" are the day, and days written this way sort as
  // text, so no date has to be parsed.
  const dayOf = (value: unknown) => textOf(value).slice(0, 10);
  const [from, to] = [dayOf(filters.fromDate), dayOf(filters.toDate)];
  return tiles.filter((tile) => {
    const day = dayOf(tile.businessDate);
    // Both ends belong to the period: from 2025-03-01 to 2025-03-31 keeps a photo of the 31st.
    // Either end may be left open.
    const isInPeriod = !day || ((!from || day >= from) && (!to || day <= to));
    // A tile with a null customer never matches a customer filter. The address is tested again
    // because tiles may reach this function without having passed through the builders above.
    return (
      (!storeId || tile.storeId === storeId) &&
      (!agentId || tile.agentId === agentId) &&
      (!customerId || tile.customerId === customerId) &&
      isInPeriod &&
      isHttpPhotoUrl(tile.photoUrl)
    );
  });
}

/**
 * Lines of the same product stay apart and in their stored order; nothing is added up here.
 */
export function stockCountLines(payload: unknown): StockCountLine[] {
  const { lines } = parseActivityPayload(payload);
  return (Array.isArray(lines) ? lines : []).flatMap((stored): StockCountLine[] => {
    const line = readRecord(stored);
    const product_id = textOf(line?.product_id);
    // A line without a product id is dropped alone and the others stay. An unreadable line has no
    // id either; testing it by name also tells the type checker that line is set from here on.
    if (!line || !product_id) return [];
    const [name, uom_name] = [textOf(line.name) || product_id, textOf(line.uom_name) || 'Unit'];
    return [{ product_id, name, qty: numberOf(line.qty), uom_id: textOf(line.uom_id), uom_name }];
  });
}

/**
 * An id without a known name, or with an empty one, is shown as the id itself, so the list of
 * products stays as long as productCount.
 */
export function expandMerchandisingRow(
  source: FieldActivitySource,
  productNames?: ReadonlyMap<string, string>,
): MerchandisingReportRow {
  const productIds = merchandisingProductIds(source.payload);
  const photoUrls = merchandisingPhotoUrls(source.payload);
  return {
    activityId: source.id,
    agentUserId: source.agentUserId,
    agentName: source.agentName,
    customerId: source.customerId,
    customerName: source.customerName || UNNAMED_CUSTOMER,
    products: productIds.map((id) => productNames?.get(id) || id).join(', '),
    productCount: productIds.length,
    photoCount: photoUrls.length,
    photoLinks: photoUrls.join(' '),
    photoUrls,
    recordedAt: source.recordedAt,
    businessDate: source.businessDate,
    storeId: textOf(source.storeId),
    storeName: textOf(source.storeName),
  };
}

/**
 * The source's details are repeated on each line's row, and a count without a readable line gives
 * no row at all.
 */
export const expandStockCountRows = (source: FieldActivitySource): StockCountReportRow[] =>
  stockCountLines(source.payload).map((line) => ({
    activityId: source.id,
    agentUserId: source.agentUserId,
    agentName: source.agentName,
    customerName: source.customerName || UNNAMED_CUSTOMER,
    productId: line.product_id,
    product: line.name,
    qty: line.qty,
    uom: line.uom_name,
    recordedAt: source.recordedAt,
    businessDate: source.businessDate,
    storeName: source.storeName ?? '',
  }));

/** Without a rep there is nothing, never everybody's. */
export function filterOwnActivityRows<Row extends { agentUserId: string }>(
  rows: readonly Row[],
  agentUserId: string | null | undefined,
): Row[] {
  // Blank text counts as no rep too. Only the wanted id is trimmed; the row's id has to match it
  // exactly.
  const own = textOf(agentUserId);
  return own ? rows.filter((row) => row.agentUserId === own) : [];
}
