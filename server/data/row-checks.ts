import { badRequest, forbidden } from '../http/errors';
import type { RowTables } from './row-tables';
import { isFigure, isSum, isTime, type Row } from './rows';
import { tableRule } from './tables';

/** Columns that name a row which belongs to a merchant, and its table. */
const REFERENCES = new Map([
  ['store_id', 'stores'],
  ['merchant_id', 'merchants'],
  ['catalog_id', 'catalogs'],
  ['product_id', 'products'],
  ['shelf_label_id', 'product_categories'],
  ['media_asset_id', 'merchant_media_assets'],
  ['location_id', 'inventory_locations'],
  ['sells_from_location_id', 'inventory_locations'],
  ['customer_id', 'customers'],
  ['winner_id', 'customers'],
  ['institution_id', 'institutions'],
  ['employer_institution_id', 'institutions'],
  ['department_id', 'departments'],
  ['profile_id', 'customer_profiles'],
  ['business_profile_id', 'customer_profiles'],
  ['person_profile_id', 'customer_profiles'],
  ['transaction_id', 'transactions'],
  ['sale_id', 'sales'],
  ['order_id', 'orders'],
  ['credit_transaction_id', 'credit_transactions'],
  ['partner_id', 'partners'],
  ['invite_id', 'partner_invites'],
  ['coupon_id', 'partner_coupons'],
  ['parent_partner_id', 'partners'],
  ['fulfillment_batch_id', 'fulfillment_batches'],
  ['price_book_id', 'price_books'],
  ['route_id', 'agent_routes'],
  ['visit_id', 'agent_visits'],
]);

const FIGURE = /_cents$|^quantity(_base|_change|_before|_after)?$|_quantity$|^conversion_factor$/;
const TEXT = /_id$|^(id|name|phone|email|status|type)$/;
const TIME = /_at$/;

/** Whose row this is. People and units are nobody's. */
export function merchantOf(tables: Pick<RowTables, 'get'>, table: string, row: Row): string | undefined {
  if (table === 'merchants') return String(row.id);
  const { audience } = tableRule(table);
  if (audience === 'member' || audience === 'everyone') return undefined;
  const route = audience === 'route' ? tables.get('agent_routes', String(row.route_id)) : undefined;
  if (route) return merchantOf(tables, 'agent_routes', route);
  const product = audience === 'product' ? tables.get('products', String(row.product_id)) : undefined;
  if (product) return merchantOf(tables, 'products', product);
  if (typeof row.merchant_id === 'string') return row.merchant_id;
  if (typeof row.store_id !== 'string') return undefined;
  return tables.get('stores', row.store_id)?.merchant_id ?? row.store_id;
}

export const notYours = () =>
  forbidden('This record belongs to somebody else.', { code: 'PERMISSION_DENIED', reason: 'permission_denied' });

/** What holds for every row that is written in a merchant's name, whichever call or rule writes it. */
export function checkOwner(tables: RowTables, merchantId: string, table: string, changes: Row, before?: Row): void {
  const isForeign = (of: string, row: Row | undefined) =>
    row !== undefined && (merchantOf(tables, of, row) ?? merchantId) !== merchantId;
  if (isForeign(table, before) || isForeign(table, { ...before, ...changes })) throw notYours();
  const changesOutlet = before && 'store_id' in changes && changes.store_id !== before.store_id;
  if (changesOutlet && tableRule(table).audience === 'store') throw notYours();
  for (const [column, value] of Object.entries(changes)) {
    const named = REFERENCES.get(column);
    if (named && typeof value === 'string' && isForeign(named, tables.get(named, value))) throw notYours();
  }
}

const noFigure = (column: string) =>
  badRequest(`${column} must be a number.`, { code: 'INVALID_AMOUNT', errors: { [column]: 'a number' } });

/** One huge figure would leave no room for the sums that it goes into. */
export function checkFigures(sent: unknown): void {
  if (typeof sent !== 'object' || sent === null) return;
  for (const [column, value] of Object.entries(sent)) {
    if (typeof value === 'number' && FIGURE.test(column) && !isFigure(value)) throw noFigure(column);
    checkFigures(value);
  }
}

const LONGEST_ROW = 100_000;

/** Rows go to every till in one text, which has an end: a few huge ones would end all downloads of their outlet. */
export function checkLength(row: Row): void {
  if (JSON.stringify(row).length > LONGEST_ROW)
    throw badRequest('This record is too long.', { code: 'record_too_long' });
}

/** A figure that is no number would spoil every sum it goes into, for good. */
export function checkColumns(changes: Row): void {
  for (const [column, value] of Object.entries(changes)) {
    if (value === undefined || value === null) continue;
    if (FIGURE.test(column) && !isSum(value)) throw noFigure(column);
    if (TIME.test(column) && !isTime(value)) {
      throw badRequest(`${column} must be a time.`, { errors: { [column]: 'a time' } });
    }
    if (typeof value === 'object' && TEXT.test(column)) {
      throw badRequest(`${column} must be a text.`, { errors: { [column]: 'a text' } });
    }
  }
}
