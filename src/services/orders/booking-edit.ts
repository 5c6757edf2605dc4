import { withLocalDb } from '@/db';
import { insertOneRow, updateOneRow } from '@/db/one-row';
import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import {
  BOOKING_CHANGED,
  BOOKING_EDIT_SYNCING_MESSAGE,
  type BookingEditContext,
  OFFLINE_BOOKING_EDIT_NOTE,
} from '@/lib/orders/booking-edit';
import { filledText, jsonText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { API_ERROR_REASON, ApiError, apiClient } from '@/services/api';
import { requestSync, writeLocally } from '@/services/local-write';
import { adjustForPartialReturn } from '@/services/receivables';
import { readSaleDetail } from '@/services/sales/records/sale-records';

// The server carries an edit out; the device copies its answer.

const orderPath = (orderId: string) => `/orders/${encodeURIComponent(orderId)}`;

/** With the first products of the outlet. The others are searched for: a large shop has too many to wait for. */
const askContext = (storeId: string, orderId: string, search = '') =>
  apiClient.get<BookingEditContext>(
    `${orderPath(orderId)}/booking-edit-context?${new URLSearchParams({ store_id: storeId, search })}`,
  );

export const findProductsToAdd = async (storeId: string, orderId: string, search: string) =>
  (await askContext(storeId, orderId, search)).products;

export async function loadRepBookingEditContext(storeId: string, orderId: string): Promise<BookingEditContext> {
  if (!(await isOnline())) return readOwnCopy(storeId, orderId);
  try {
    return { ...(await askContext(storeId, orderId)), readOnly: false };
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    if (error.reason === API_ERROR_REASON.DEVICE_OFFLINE) return readOwnCopy(storeId, orderId);
    if (error.statusCode !== 404 && !/booked order not found/i.test(error.message)) throw error;
    // Only the server can save an edit, and it hasn't got the order yet.
    requestSync();
    throw new Error(BOOKING_EDIT_SYNCING_MESSAGE);
  }
}

/** To look at. */
async function readOwnCopy(storeId: string, orderId: string): Promise<BookingEditContext> {
  const order = await withLocalDb((db) => readSaleDetail(db, storeId, orderId));
  if (!order?.items.length) throw new Error(OFFLINE_BOOKING_EDIT_NOTE);
  return {
    items: order.items.map((item) => ({
      id: item.id,
      product_id: item.productId ?? item.id,
      product_name: item.productName,
      quantity: item.selectedQuantity,
      unit_price_cents: item.unitPriceCents,
      conversion_factor: item.conversionFactor,
      is_fractional: item.isFractional,
      min_sell_quantity: item.minSellQuantity,
      selected_uom_id: item.selectedUomId,
      selected_uom_name: item.selectedUomName,
      selected_uom_abbreviation: item.selectedUomAbbreviation,
    })),
    products: [],
    totals: { subtotal_cents: order.subtotalCents, tax_cents: order.taxCents, total_cents: order.totalCents },
    readOnly: true,
  };
}

export interface BookingEdit {
  storeId: string;
  orderId: string;
  /** All lines that stay. A new one names its product and unit. */
  items: readonly { id: string; quantity: number; product_id?: string; selected_uom_id?: string }[];
  customerConfirmed: boolean;
  /** The `snapshot_token` of the order that was edited. */
  expectedToken?: string;
}

/** The order isn't as the person saw it. Their edit would drop what somebody else has added since. */
export const isBookingChanged = (error: unknown): boolean =>
  error instanceof ApiError && error.payload?.code === BOOKING_CHANGED;

export interface BookingEditAnswer {
  to_debt_cents?: number;
  to_store_credit_cents?: number;
  /** Of a collected order that is owed again. */
  payment_status?: string;
  totals?: BookingEditContext['totals'] & { discount_cents?: number };
  items?: ServerRow[];
}

export async function saveRepBookingEdit({
  storeId,
  orderId,
  items,
  customerConfirmed,
  expectedToken: expected_token,
}: BookingEdit): Promise<BookingEditAnswer> {
  if (!(await isOnline())) throw new Error('Connect to save the order changes.');
  const body = { store_id: storeId, items, customer_confirmed: customerConfirmed, expected_token };
  const answer = await apiClient.patch<BookingEditAnswer>(`${orderPath(orderId)}/booking`, body);
  // The edit is made, whatever becomes of the copy: the next pull brings it too, and the customer's account with it.
  await applyBookingEditLocally(storeId, orderId, answer).catch((error) =>
    console.warn('[booking-edit] Not copied:', error),
  );
  requestSync();
  return answer;
}

const TEXTS = [
  'id',
  'product_id',
  'product_name',
  'selected_uom_id',
  'selected_uom_name',
  'selected_uom_abbreviation',
  'price_source',
  'created_at',
];
const FIGURES = [
  'quantity',
  'selected_quantity',
  'base_quantity',
  'conversion_factor',
  'unit_price_cents',
  'subtotal_cents',
  'tax_cents',
];
const LINE_TABLES = [
  ['transaction_items', 'transaction_id'],
  ['sale_items', 'sale_id'],
] as const;

export function applyBookingEditLocally(
  storeId: string,
  orderId: string,
  { totals, items, payment_status }: BookingEditAnswer,
): Promise<void> {
  const tables = ['transactions', 'transaction_items', 'sales', 'sale_items'];
  return writeLocally({ reason: 'booking-edited', tables, assertPolicy: false }, async (write) => {
    const before = await readSaleDetail(write.db, storeId, orderId);
    if (!before || !totals || !items) return;
    const { subtotal_cents, tax_cents, total_cents, discount_cents } = totals;
    const header = { subtotal_cents, tax_cents, total_cents, updated_at: nowIso() };
    const discount = discount_cents !== undefined && { discount_cents };
    await updateOneRow(write.db, 'sales', orderId, { ...header, ...discount });
    await updateOneRow(write.db, 'transactions', orderId, {
      ...header,
      total_amount_cents: total_cents,
      ...(payment_status && { payment_status }),
    });
    for (const [table, parent] of LINE_TABLES) {
      await write.db.runAsync(`DELETE FROM ${table} WHERE ${parent} = ?`, [orderId]);
      for (const item of items) {
        await insertOneRow(write.db, table, {
          ...Object.fromEntries(TEXTS.map((column) => [column, filledText(item[column])])),
          ...Object.fromEntries(FIGURES.map((column) => [column, numberOr(item[column], 0)])),
          metadata: jsonText(item.metadata),
          [parent]: orderId,
        });
      }
    }
    if (before.customerId) await adjustForPartialReturn(write, before.customerId, before.totalCents - total_cents);
  });
}
