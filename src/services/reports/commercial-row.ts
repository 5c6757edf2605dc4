import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { type CodCollectedTender, codCollectedTenderFromSource } from '@/lib/orders/cod-tender';
import { saleSourceTenderCents, takenAtTillCents } from '@/lib/reports/sale-rules';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { creditWithSettled } from '@/lib/sales/sale-paid-state';
import { unpaidShortSupplyCents, unpaidTaxCentsOf } from '@/lib/sales/unpaid-goods';
import { saleRowIsReturn } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';

type Fields = Readonly<Record<string, unknown>>;

/** One sale as the till's reports see it. */
export interface CommercialSaleRow {
  id: string;
  placedAt: string;
  cashierId: string | null;
  cashierName: string;
  customerName: string | null;
  subtotalCents: number;
  discountCents: number;
  taxCents: number;
  /** Of that, on goods that weren't supplied and that nobody paid for. */
  unpaidTaxCents?: number;
  shippingCents: number;
  totalCents: number;
  paymentMethod: string;
  codCollectedTender?: CodCollectedTender | null;
  storeFundsStatus: string;
  lifecycleStatus: string;
  amountPaidCents: number;
  /** What was handed over at the checkout, where that is known. */
  checkoutPaidCents?: number;
  creditAppliedCents: number;
  shortSupplyCents?: number;
  isReturn: boolean;
  returnCents: number;
  synced: boolean;
}

interface Names {
  seller_name: string | null;
  buyer_name: string | null;
}

export type StoredCommercialSale = SaleRow &
  Names & {
    checkout_metadata: string | null;
    prior_paid: number | null;
    settled_credit_cents: number | null;
    short_lines: string | null;
  };
export type StoredLegacySale = TransactionRow & Names;

const centsIn = (value: unknown) =>
  value != null && Number.isFinite(Number(value)) ? wholeCents(Number(value)) : undefined;

const originalCheckoutTender = (record: Fields): number | undefined =>
  centsIn(record.amountReceivedCents ?? record.amount_received_cents);

function commonOf(row: StoredCommercialSale | StoredLegacySale, said: Fields) {
  const total = signedCents(row.total_cents);
  const isReturn = saleRowIsReturn(said.type, total);
  return {
    id: row.id,
    cashierId: row.cashier_id,
    cashierName: row.seller_name?.trim() ?? '',
    customerName: row.buyer_name,
    subtotalCents: signedCents(row.subtotal_cents),
    taxCents: signedCents(row.tax_cents),
    paymentMethod: row.payment_method || 'unknown',
    creditAppliedCents: creditAppliedCentsFromMetadata(said),
    isReturn,
    returnCents: isReturn ? Math.abs(total) : 0,
    synced: row.synced === 1,
  };
}

export function commercialSaleOf(row: StoredCommercialSale): CommercialSaleRow {
  const source = readRecord(row.source) ?? {};
  const shortSupplyCents = unpaidShortSupplyCents(row, source);
  return {
    ...commonOf(row, source),
    creditAppliedCents: creditWithSettled(source, row.settled_credit_cents),
    placedAt: row.placed_at ?? '',
    discountCents: signedCents(row.discount_cents),
    shippingCents: signedCents(row.shipping_cents),
    totalCents: signedCents(row.total_cents),
    unpaidTaxCents: unpaidTaxCentsOf(row, shortSupplyCents),
    shortSupplyCents,
    codCollectedTender: codCollectedTenderFromSource(source),
    storeFundsStatus: row.store_funds_status || 'not_received',
    lifecycleStatus: row.lifecycle_status ?? '',
    amountPaidCents: signedCents(row.amount_paid_cents),
    checkoutPaidCents:
      saleSourceTenderCents(source, row.payment_method) ??
      originalCheckoutTender(source) ??
      takenAtTillCents(row.total_cents, readRecord(row.checkout_metadata)) ??
      centsIn(row.prior_paid),
  };
}

/** A sale from before there were commerce records. */
export function legacySaleOf(row: StoredLegacySale): CommercialSaleRow {
  const metadata = readRecord(row.metadata) ?? {};
  const common = commonOf(row, metadata);
  const totalCents = Math.abs(signedCents(row.total_cents));
  const tender = originalCheckoutTender(metadata);
  return {
    ...common,
    placedAt: row.created_at ?? '',
    discountCents: wholeCents(common.subtotalCents + common.taxCents - totalCents),
    shippingCents: 0,
    totalCents,
    storeFundsStatus: wordOf(row.payment_status) === 'completed' ? 'received' : 'not_received',
    lifecycleStatus: row.payment_status ?? '',
    amountPaidCents: tender ?? 0,
    checkoutPaidCents: tender,
  };
}
