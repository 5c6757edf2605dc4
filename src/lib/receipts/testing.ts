/*
 * Supplies one sale, one outlet and one fiscal stamp on which receipt tests can build. The sale
 * adds up, and tests rely on its figures: 10,200 + 1800 + 1200 = 13,200, where the rice is 0.75 ×
 * 2400, and 15,000 received less 13,200 gives the 1800 of change. Whoever alters an item has to
 * alter the total, the tax and the change with it.
 */
import { readFiscalEvent } from '@/lib/fiscal/event';
import { buildTaxBreakdownSnapshot, decomposeInclusiveFlat, GHANA_DEFAULT_TAX_COMPONENTS } from '@/lib/tax';
import type { ReceiptTransaction } from './receipt-data';
import { buildSaleReceiptData } from './sale-receipt';

/**
 * The town stands in the address line and again as the city, in another case, so that receipts are
 * built from untidy input.
 */
const OUTLET = {
  name: 'Adom Corner Shop',
  address_line1: '45 Oxford Street; Osu Osu',
  city: 'osu',
  state_province: 'Accra',
  phone: '+233302000002',
};

/** ₵132.00 for cash: a carton and 0.75 kg with ₵20.00 of tax in them, and exempt bread. */
export const CASH_SALE: ReceiptTransaction = {
  id: 'ab12cd34-5678-4000-8000-000000000001',
  store_id: 'outlet',
  cashier_id: 'kofi',
  cashier_name: 'Kofi Boateng',
  transaction_date: '2026-03-05T23:30:00Z',
  total_amount_cents: 13_200,
  tax_cents: 2000,
  tax_breakdown: buildTaxBreakdownSnapshot(decomposeInclusiveFlat(12_000, GHANA_DEFAULT_TAX_COMPONENTS).components),
  payment_method: 'cash',
  status: 'completed',
  items: [
    {
      product_id: 'milk',
      product_name: 'Evaporated full cream milk, “Gold” label, easy-open tin 160 g',
      quantity: 1,
      base_quantity: 12,
      conversion_factor: 12,
      selected_uom_abbreviation: 'ctn',
      unit_price_cents: 10_200,
      subtotal_cents: 10_200,
    },
    {
      product_id: 'rice',
      product_name: 'Rice',
      quantity: 0.75,
      selected_uom_abbreviation: 'kg',
      unit_price_cents: 2400,
      subtotal_cents: 1800,
    },
    { product_id: 'bread', product_name: 'Sugar bread', quantity: 1, unit_price_cents: 1200, subtotal_cents: 1200 },
  ],
  metadata: { customerName: 'Ɔsɛe Tutu', amountReceived: 15_000, change: 1800 },
};

/**
 * Goes through readFiscalEvent, so tests get the shape that the reader returns and not a raw row.
 * The line count of 3 matches the items of CASH_SALE.
 */
export const STAMP = readFiscalEvent({
  id: 'stamp',
  status: 'stamped',
  mode: 'live',
  invoice_number: 'INV-000042',
  sdc_id: 'E1A47E90B4',
  receipt_number: '8387F-2F52-7F9',
  internal_data: '7F2F-527F-9624-6280-683A-1A47-E90B',
  signature: '9624-6280-683A-1A47',
  mrc: 'E9:0B:48:38:7F:2F',
  stamped_at: '2026-03-05T23:30:09Z',
  line_item_count: 3,
  qr_payload: `https://verify.example/invoice?data=${'7F2F527F'.repeat(12)}`,
});

/**
 * The merge is shallow: changes that bring metadata or items replace the whole object or list, so
 * a test has to repeat what it wants to keep.
 */
export const receiptOf = (changes: Partial<ReceiptTransaction> = {}) =>
  buildSaleReceiptData({ ...CASH_SALE, ...changes }, OUTLET);
