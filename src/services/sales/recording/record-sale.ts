import type { ReadDb } from '@/db';
import type { StoreRow } from '@/db/schema/rows';
import { OUTLET_IS_CLOSING } from '@/lib/access/may-sell';
import type { AgreedPriceApproval } from '@/lib/cart/records';
import { nowIso } from '@/lib/dates/time';
import { FailedCheckError } from '@/lib/diagnostics/report-failure';
import { newId } from '@/lib/ids';
import { resolveOrderAssigneeOnCreate } from '@/lib/orders/list-scope';
import { type SaleLineInput, type SerializedLine, serializeItem } from '@/lib/sales/recording/sale-lines';
import { buildTransactionMetadata } from '@/lib/sales/recording/sale-metadata';
import type { CheckoutMetadata } from '@/lib/sales/tenders';
import { filledText } from '@/lib/values/server-row';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { queueBuyerLeftHere } from '@/services/receivables/ledger';
import { writeStockMovements } from '@/services/stock/movements';
import { getMemberSellsFrom } from '@/services/stock/places';
import { useAuthStore } from '@/stores/auth-store';
import { saleEntityId } from './push-payload';
import { insertSaleRows, type SaleHeader } from './sale-rows';
import { resolveStockSource, type Seller } from './stock-source';

export interface LocalSaleInput {
  transactionId?: string;
  storeId: string;
  cashierId?: string | null;
  customerId?: string | null;
  visitId?: string | null;
  subtotalCents: number;
  taxCents: number;
  /** With tax. */
  totalCents: number;
  totalAmountCents?: number;
  discountCents?: number;
  taxBreakdown?: unknown;
  paymentMethod: string;
  paymentStatus?: 'completed' | 'pending';
  paymentRef?: string | null;
  notes?: string | null;
  /** The money that went to this sale; by default its total, unless the payment is pending. */
  amountReceivedCents?: number;
  changeDueCents?: number;
  metadata?: CheckoutMetadata | null;
  items: readonly SaleLineInput[];
  partnerId?: string | null;
  priceBookId?: string | null;
  createdAt?: string;
  updatedAt?: string;
  /** For an order whose goods leave when it is packed. */
  skipInventoryDeduction?: boolean;
  fulfillmentStatus?: string;
  lifecycleStatus?: string;
  agreedPriceApproval?: AgreedPriceApproval | null;
  /** What the tender writes on the customer's account. When it fails, nothing of the sale remains. */
  inTransaction?: (write: LocalWrite) => Promise<void>;
}

const SALE_TABLES = ['transactions', 'transaction_items', 'sales', 'sale_items'];

export interface RecordedSale {
  transactionId: string;
  createdAt: string;
}

/** The one write of a sale, for a tender that must read the customer's account in it first. */
export function inSaleWrite<T>(saleId: string, work: (write: LocalWrite) => Promise<T>): Promise<T> {
  return writeLocally({ reason: 'sale-recorded', tables: SALE_TABLES, label: `recordLocalSale:${saleId}` }, work);
}

/** Records a sale on this device: its rows, its stock, its ledger rows and its outbox entry, together or not at all. */
export async function recordLocalSale(input: LocalSaleInput, write?: LocalWrite): Promise<RecordedSale> {
  if (input.items.length === 0) throw new FailedCheckError('[transactionService] Cannot record sale without items');
  const { transactionId = newId(), createdAt = nowIso() } = input;
  const sale = { ...input, transactionId, createdAt };
  await (write ? writeSale(write, sale) : inSaleWrite(transactionId, (own) => writeSale(own, sale)));
  return { transactionId, createdAt };
}

async function writeSale(write: LocalWrite, sale: LocalSaleInput & RecordedSale): Promise<void> {
  const { db } = write;
  const outlet = await readOpenOutlet(db, sale.storeId);
  const lines = checkedLines(sale.items);
  const seller = await readSeller(db, sale);
  const source = sale.skipInventoryDeduction ? null : await resolveStockSource(db, sale, seller);
  // A sale without a named cashier is nobody's yet, but a sales rep's is always their own.
  const cashierId = resolveOrderAssigneeOnCreate({
    actorUserId: seller?.id,
    actorRole: seller?.role,
    requestedCashierId: sale.cashierId,
  });
  const header = headerOf({ ...sale, cashierId, metadata: { ...sale.metadata, ...source?.metadataPatch } });
  const idempotencyKey = newId();

  await insertSaleRows(db, {
    header,
    lines,
    idempotencyKey,
    outlet,
    lifecycleStatus: sale.lifecycleStatus ?? 'completed',
  });
  const adjustments = source
    ? await takeStock(write, header, lines, { sellerId: seller?.id ?? null, locationId: source.locationId })
    : [];
  if (sale.customerId) await queueBuyerLeftHere(write, sale.customerId);
  // Queued before its ledger rows, which the server can only take once it has the sale.
  await write.enqueue({
    entityType: 'transactions',
    entityId: saleEntityId(header),
    operation: 'create',
    payload: { type: 'transaction', idempotency_key: idempotencyKey, transaction: header, items: lines, adjustments },
  });
  await sale.inTransaction?.(write);
}

async function readSeller(db: ReadDb, { storeId, cashierId }: LocalSaleInput): Promise<Seller | null> {
  const id = cashierId ?? useAuthStore.getState().user?.id;
  return id ? { id, ...(await getMemberSellsFrom(storeId, id, db)) } : null;
}

/** An outlet that can't be read stops no sale. */
async function readOpenOutlet(db: ReadDb, storeId: string) {
  const outlet = await db
    .getFirstAsync<Pick<StoreRow, 'accepts_new_commerce' | 'merchant_id' | 'currency_code'>>(
      'SELECT accepts_new_commerce, merchant_id, currency_code FROM stores WHERE id = ?',
      [storeId],
    )
    .catch(() => null);
  if (outlet?.accepts_new_commerce === 0) throw new Error(OUTLET_IS_CLOSING);
  return outlet;
}

function checkedLines(items: readonly SaleLineInput[]): SerializedLine[] {
  if (items.some((line) => line.priceSource === 'agreed' && !line.agreedApproverUserId)) {
    throw new Error(
      'Dynamic pricing line is missing approval. Open Dynamic Pricing and approve again before taking payment.',
    );
  }
  return items.map((line) => serializeItem({ ...line, id: line.id || newId() }));
}

function headerOf(sale: LocalSaleInput & RecordedSale & { metadata: CheckoutMetadata }): SaleHeader {
  const { paymentStatus = 'completed', agreedPriceApproval } = sale;
  const metadata = buildTransactionMetadata({
    ...sale,
    amountReceivedCents: sale.amountReceivedCents ?? (paymentStatus === 'pending' ? 0 : sale.totalCents),
    metadata: { ...sale.metadata, ...(agreedPriceApproval && { agreed_price_approval: agreedPriceApproval }) },
  });
  return {
    id: sale.transactionId,
    store_id: sale.storeId,
    cashier_id: sale.cashierId ?? null,
    customer_id: sale.customerId ?? null,
    visit_id: metadata.visit_id,
    subtotal_cents: sale.subtotalCents,
    tax_cents: sale.taxCents,
    discount_cents: sale.discountCents ?? 0,
    total_cents: sale.totalCents,
    total_amount_cents: sale.totalAmountCents ?? sale.totalCents,
    tax_breakdown: sale.taxBreakdown ?? null,
    payment_method: sale.paymentMethod,
    payment_status: paymentStatus,
    payment_ref: sale.paymentRef ?? null,
    notes: sale.notes ?? null,
    metadata,
    partner_id: sale.partnerId ?? filledText(sale.metadata.partner_id),
    price_book_id: sale.priceBookId ?? filledText(sale.metadata.price_book_id),
    created_at: sale.createdAt,
    updated_at: sale.updatedAt ?? sale.createdAt,
  };
}

/** Stock may go below 0: the goods are in the customer's hands, whatever the books say. */
function takeStock(
  write: LocalWrite,
  sale: SaleHeader,
  lines: readonly SerializedLine[],
  from: { sellerId: string | null; locationId: string | null },
) {
  // A line without a product stands for itself.
  const goods = lines.filter((line) => line.base_quantity > 0 && line.product_id !== line.id);
  return writeStockMovements(
    write,
    goods.map((line) => ({
      storeId: sale.store_id,
      productId: line.product_id,
      locationId: from.locationId,
      delta: -line.base_quantity,
      adjustmentType: 'sale',
      reason: 'Sale',
      adjustedBy: from.sellerId,
      referenceType: 'sale',
      referenceId: sale.id,
      timestamp: sale.created_at,
    })),
  );
}
