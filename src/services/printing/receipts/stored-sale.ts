/*
 * Reads a finished sale's detail for one outlet and turns it into receipt data, with the store's
 * name and place filled in from that outlet.
 */
import type { ReceiptData } from '@/lib/receipts/receipt-data';
import { RECEIPT_APP_NAME } from '@/lib/receipts/receipt-rules';
import { buildSaleReceiptData, type ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { salesService } from '@/services/sales/records';

/** The receipt of a finished sale, from its rows. Null when the sale is gone. */
export async function saleToReceiptData(
  saleId: string,
  outlet: ReceiptOutlet & { id: string },
): Promise<ReceiptData | null> {
  const detail = await salesService.getSaleDetail(outlet.id, saleId);
  if (!detail) return null;
  const data = buildSaleReceiptData({ ...saleLookTransaction(detail), status: 'completed' }, outlet);
  // An empty or missing outlet name gives way to the app's name, and an empty city to the first
  // address line.
  const store = { ...data.store, name: outlet.name || RECEIPT_APP_NAME, location: outlet.city || outlet.address_line1 };
  return { ...data, store };
}
