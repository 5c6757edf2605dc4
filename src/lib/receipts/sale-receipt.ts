/*
 * Turns a sale and its outlet's row into the ReceiptData that a slip is laid out from, once for a
 * sale just made and once for a reprint. Both get the shop's particulars from generateStoreInfo,
 * which fills in a name and a currency where the outlet has none. The first may also draw tax and
 * subtotal from the sale's metadata, and it carries the app, the receipt type and the fiscal
 * event; the reprint keeps to the transaction's own columns and leaves those three out.
 */
import type { FiscalEvent } from '@/lib/fiscal/event';
import { numberOr } from '@/lib/values/server-row';
import { joinReceiptAddress } from './address';
import type { ReceiptData, ReceiptStoreInfo, ReceiptTransaction } from './receipt-data';
import {
  buildReceiptAppInfo,
  buildReceiptCustomerInfo,
  buildReceiptType,
  metadataOf,
  pickReceiptPhone,
} from './receipt-rules';

type OutletColumn =
  'id' | 'name' | 'phone' | 'email' | 'currency_code' | 'address_line1' | 'address_line2' | 'city' | 'state_province';

/** An outlet's row, as far as receipts read it. */
export type ReceiptOutlet = Partial<Record<OutletColumn, string | null>>;

type MaybeOutlet = ReceiptOutlet | null | undefined;

export const generateStoreInfo = (outlet: MaybeOutlet): ReceiptStoreInfo => ({
  name: outlet?.name || 'Vesk POS Store',
  location: joinReceiptAddress([outlet?.address_line1, outlet?.address_line2, outlet?.city, outlet?.state_province]),
  phone: outlet?.phone,
  email: outlet?.email,
  currency_code: outlet?.currency_code || 'GHS',
});

/** "0302 000 002 · 45 Oxford Street, Osu" */
export const outletContact = (outlet: MaybeOutlet): string =>
  [pickReceiptPhone(outlet?.phone), generateStoreInfo(outlet).location].filter(Boolean).join(' · ');

/** The receipt of a sale that was just made. `phone` is the outlet's receipt phone, where that is known. */
export function buildSaleReceiptData(
  transaction: ReceiptTransaction,
  outlet: MaybeOutlet,
  phone?: string | null,
  fiscal?: FiscalEvent | null,
): ReceiptData {
  const metadata = metadataOf(transaction);
  const total = transaction.total_amount_cents;
  // The column wins over the metadata, even when it is 0. The subtotal below leans on this value:
  // with a total of 11500, a tax of 1500 and no subtotal in the metadata it becomes 10000.
  const tax = transaction.tax_cents ?? numberOr(metadata.tax_cents, 0);
  return {
    app: buildReceiptAppInfo(),
    receiptType: buildReceiptType(transaction),
    store: generateStoreInfo({ ...outlet, phone: phone ?? outlet?.phone }),
    customer: buildReceiptCustomerInfo(transaction),
    transaction,
    items: transaction.items,
    subtotal: numberOr(metadata.subtotal_cents, total - tax),
    tax,
    total,
    fiscal,
  };
}

/** The plainer copy that is printed from a look at an earlier sale. */
export function buildReprintReceiptData(
  transaction: ReceiptTransaction,
  outlet: MaybeOutlet,
  { phone, currencyCode }: { phone?: string | null; currencyCode?: string | null },
): ReceiptData {
  // The given phone replaces the outlet's even when it is missing, unlike in buildSaleReceiptData.
  // The currency goes the other way round: the outlet's own first, then the caller's, then the
  // default.
  const store = generateStoreInfo({ ...outlet, phone, currency_code: outlet?.currency_code || currencyCode });
  // A single part of the address stands in for the joined one: the city shows where the first
  // address line is null or undefined.
  return {
    store: { ...store, location: outlet?.address_line1 ?? outlet?.city },
    customer: buildReceiptCustomerInfo(transaction),
    transaction,
    items: transaction.items,
    subtotal: transaction.subtotal_cents ?? 0,
    tax: transaction.tax_cents ?? 0,
    total: transaction.total_amount_cents,
  };
}
