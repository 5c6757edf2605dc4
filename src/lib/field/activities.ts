/*
 * Turns what a rep enters on a visit into payloads, and reads stored payloads and unit rows back
 * into usable shapes. Each builder cleans its input first and then checks it, returning either the
 * payload or a message for the first rule that isn't met, so bad input is answered without a
 * throw. The unit helpers work in sequence: rows become a list of units, one is picked to start
 * with, and the person can step through the rest.
 */
import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import { isRecord } from '@/lib/values/guards';
import { trimmedText } from '@/lib/values/words';
import { isPin, type MaybePin } from './geofence';

// What a sales rep records on a visit besides selling.

export const VISIT_ACTIVITY_TYPES = ['shelf_audit', 'merchandising', 'feedback', 'stock_count'] as const;
export type VisitActivityType = (typeof VISIT_ACTIVITY_TYPES)[number];

export const MERCHANDISING_PHOTO_MIN = 1;
export const MERCHANDISING_PHOTO_MAX = 2;

export const FEEDBACK_OUTCOMES = ['customer_closed', 'unavailable', 'no_order', 'come_back_later', 'other'] as const;
export type FeedbackOutcome = (typeof FEEDBACK_OUTCOMES)[number];

export const FEEDBACK_OUTCOME_LABELS: Readonly<Record<FeedbackOutcome, string>> = {
  customer_closed: 'Customer closed',
  unavailable: 'Unavailable / not around',
  no_order: 'No order / declined',
  come_back_later: 'Come back later',
  other: 'Other',
};

export interface VisitActivity {
  id: string;
  store_id: string;
  visit_id: string;
  agent_user_id: string;
  activity_type: VisitActivityType;
  payload: object;
  version: number;
  created_at: string;
  updated_at: string;
}

export interface MerchandisingPayload {
  product_ids: string[];
  photo_urls: string[];
}

export interface StockCountLine {
  product_id: string;
  name: string;
  /** In the line's own unit. */
  qty: number;
  uom_id: string;
  uom_name: string;
}

export interface StockCountPayload {
  lines: StockCountLine[];
}

export interface FeedbackPayload {
  outcome: FeedbackOutcome;
  latitude: number;
  longitude: number;
  notes?: string;
  photo_urls?: string[];
  competitor_price_cents?: number;
}

export type ActivityPayloadResult<Payload> = { ok: true; payload: Payload } | { ok: false; message: string };

const refused = (message: string) => ({ ok: false, message }) as const;
/**
 * Entries for which trimmedText gives null or undefined drop out, and a missing list reads as an
 * empty one.
 */
const filled = (values: readonly (string | null | undefined)[] | null | undefined): string[] =>
  (values ?? []).flatMap((value) => trimmedText(value) ?? []);

export function buildMerchandisingPayload(input: {
  productIds: readonly string[];
  photoUrls: readonly string[];
}): ActivityPayloadResult<MerchandisingPayload> {
  // Cleaned before counting, so dropped entries don't count towards the limits. Repeated photos
  // do: the same URL twice makes 2.
  const photo_urls = filled(input.photoUrls);
  if (photo_urls.length < MERCHANDISING_PHOTO_MIN) return refused('Add 1 or 2 merchandising photos.');
  if (photo_urls.length > MERCHANDISING_PHOTO_MAX) return refused('Keep merchandising photos to 2.');
  // The set keeps each product once, in order of first appearance. An empty product list is
  // accepted.
  return { ok: true, payload: { product_ids: [...new Set(filled(input.productIds))], photo_urls } };
}

export interface CountedLine {
  product_id: string;
  name?: string | null;
  uom_id?: string | null;
  uom_name?: string | null;
  /** As typed, or a number. */
  qty: number | string;
}

export function buildStockCountPayload(input: {
  lines: readonly CountedLine[];
}): ActivityPayloadResult<StockCountPayload> {
  const lines = input.lines.flatMap((line): StockCountLine[] => {
    const [product_id, uom_id] = [trimmedText(line.product_id), trimmedText(line.uom_id)];
    // A line without a product or a unit is left out silently, before its quantity is looked at,
    // so a bad quantity there refuses nothing.
    if (!product_id || !uom_id) return [];
    const [name, uom_name] = [trimmedText(line.name) ?? product_id, trimmedText(line.uom_name) ?? 'Unit'];
    // Number turns "2.5" into 2.5, an empty field into 0 and "abc" into NaN; the check below
    // refuses the last two.
    return [{ product_id, name, qty: Number(line.qty), uom_id, uom_name }];
  });
  // One bad quantity refuses the whole count. On an empty list this test is false, so that case
  // falls through to the next message.
  if (lines.some(({ qty }) => !Number.isFinite(qty) || qty <= 0))
    return refused('Enter a quantity for each counted product.');
  if (lines.length === 0) return refused('Tick at least one Van Inventory product to count.');
  return { ok: true, payload: { lines } };
}

export const hasFeedbackGps = isPin;

/**
 * The order of the checks decides which message is shown when several things are missing: outcome,
 * then position, then what the outcome itself asks for. Optional fields are set only when given,
 * so their keys are absent from the payload rather than null.
 */
export function buildFeedbackPayload(input: {
  outcome: FeedbackOutcome | null | undefined;
  coords: MaybePin | null | undefined;
  photoUrls?: readonly string[];
  notes?: string | null;
  competitorPriceCents?: number | null;
}): ActivityPayloadResult<FeedbackPayload> {
  const { outcome, coords, competitorPriceCents } = input;
  const [photo_urls, notes] = [filled(input.photoUrls), trimmedText(input.notes) ?? ''];
  if (!outcome) return refused('Pick a feedback outcome.');
  if (!isPin(coords)) return refused('A GPS fix is required for this feedback.');
  if (outcome === 'customer_closed' && photo_urls.length === 0)
    return refused('Customer closed needs a photo and GPS.');
  // Measured on the trimmed note: "x" is refused, "ok" passes.
  if (outcome === 'other' && notes.length < 2) return refused('Other needs a short note and GPS.');
  const payload: FeedbackPayload = { outcome, latitude: coords.latitude, longitude: coords.longitude };
  if (notes) payload.notes = notes;
  if (photo_urls.length > 0) payload.photo_urls = photo_urls;
  // Compared with null rather than tested for truth, so a price of 0 is kept.
  if (competitorPriceCents != null) payload.competitor_price_cents = competitorPriceCents;
  return { ok: true, payload };
}

/** What isn't an object reads as an empty one. */
export function readActivityPayload(stored: unknown): object {
  // An object is handed back as it is, not copied, and an array counts as an object too.
  if (typeof stored !== 'string') return typeof stored === 'object' && stored !== null ? stored : {};
  try {
    const parsed: unknown = JSON.parse(stored);
    // Valid JSON needn't be an object: "5" and "null" both parse, and both end as an empty object.
    return typeof parsed === 'object' && parsed !== null ? parsed : {};
  } catch {
    return {};
  }
}

/** One unit in which a product can be counted. */
export interface CountUom {
  uom_id: string;
  label: string;
  is_fractional: boolean;
  allow_selling: boolean;
  allow_buying: boolean;
  is_default_sell: boolean;
  is_default_buy: boolean;
}

/**
 * The list keeps the order of the rows, and the first usable row for a unit wins.
 */
export function countUomsFromStack(rows: readonly unknown[]): CountUom[] {
  const units = new Map<string, CountUom>();
  for (const row of rows.filter(isRecord)) {
    const uom_id = trimmedText(row.uom_id);
    const [allow_selling, allow_buying] = [Boolean(row.allow_selling), Boolean(row.allow_buying)];
    // A row that allows neither selling nor buying is skipped without being remembered, so a later
    // row for the same unit can still add it.
    if (!uom_id || units.has(uom_id) || !(allow_selling || allow_buying)) continue;
    const label = trimmedText(row.display_name || row.uom_abbreviation || row.uom_name) ?? 'Unit';
    const is_fractional = Boolean(row.is_fractional);
    const defaults = { is_default_sell: Boolean(row.is_default_sell), is_default_buy: Boolean(row.is_default_buy) };
    units.set(uom_id, { uom_id, label, is_fractional, allow_selling, allow_buying, ...defaults });
  }
  return [...units.values()];
}

/**
 * A default counts only if its direction is allowed: a unit marked as default for selling but not
 * sellable is passed over. When nothing can be sold and there is no default for buying, the first
 * unit is taken; an empty list gives null.
 */
export const defaultCountUom = (units: readonly CountUom[]): CountUom | null =>
  units.find((unit) => unit.is_default_sell && unit.allow_selling) ??
  units.find((unit) => unit.is_default_buy && unit.allow_buying) ??
  units.find((unit) => unit.allow_selling) ??
  units[0] ??
  null;

/**
 * Steps to the next unit and wraps round: with 3 units, index 2 leads to 3 % 3 = 0. An unknown
 * unit has index -1 and so leads to the first. With no units the remainder is NaN, which finds
 * nothing and gives null.
 */
export const cycleCountUom = (currentUomId: string | null | undefined, units: readonly CountUom[]): CountUom | null =>
  units[(units.findIndex((unit) => unit.uom_id === currentUomId) + 1) % units.length] ?? null;

/** Finds a product by its name, SKU or barcode. */
export function filterVanBagItems<
  Item extends { product_name?: string | null; sku?: string | null; barcode?: string | null },
>(items: readonly Item[], query: string): readonly Item[] {
  // The name is set after the spread, so product_name takes the place of any name the item has of
  // its own.
  return findProducts(items, query, (item) => searchTextOf({ ...item, name: item.product_name }));
}
