import { mergePartnerBookSaleMetadata } from '@/lib/cart/partner-labels';
import type { ActiveVisit, PartnerPricing } from '@/lib/cart/records';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { buildDeliverySourcePatch } from '@/lib/sales/delivery-source';
import type { SaleRecord } from '@/lib/sales/recording/checkout-record';
import { planTenderStoreCredit } from '@/lib/sales/recording/store-credit';
import type { TenderId } from '@/lib/sales/tenders';
import { saleTotals, type TransactionItem } from './transaction-items';

export const SALE_CALC_VERSION = 'calc_v1';

type Metadata = Record<string, unknown>;
export type FulfillmentMode = 'take_now' | 'deliver_later';

export interface CheckoutCustomer {
  id: string;
  store_id?: string | null;
  name?: string | null;
  phone?: string | null;
  email?: string | null;
  is_default?: boolean | number | null;
  credit_balance_cents?: number | null;
  institution_name?: string | null;
  /** Where a person works. */
  employer_institution_name?: string | null;
  department_name?: string | null;
}

export type PaymentMetadata = Pick<SaleRecord, 'agreed_price_approval'> & {
  store_id: string;
  cashier_id: string;
  cashier_name: string;
};

export interface AppliedCoupon {
  code: string;
  discountCents: number;
  validation: unknown;
}

/** A sale as it stands on the payment sheet, before a tender is taken. */
export interface CheckoutSale {
  register: PaymentMetadata;
  items: TransactionItem[];
  /** Names the cart that is paid: one cart is sold once. */
  cartMark: string | null;
  /** What every tender charges: the cart's total less the coupon. */
  chargeCents: number;
  currency: string;
  customer: CheckoutCustomer | null;
  fulfillmentMode: FulfillmentMode;
  /** Where an order that is delivered later is packed, when not on the floor. */
  warehouseId?: string | null;
  coupon: AppliedCoupon | null;
  activeVisit: ActiveVisit | null;
  partnerPricing: PartnerPricing | null;
  salePartnerId: string | null;
  isFieldWorkspace: boolean;
  chequesAllowed: boolean;
}

export const namedCustomerOf = ({ customer }: Pick<CheckoutSale, 'customer'>): CheckoutCustomer | null =>
  isWalkInCustomer(customer) ? null : customer;

export const storeCreditPlan = (sale: CheckoutSale, tender: TenderId) =>
  planTenderStoreCredit({
    tender,
    saleTotalCents: sale.chargeCents,
    balanceCents: sale.customer?.credit_balance_cents ?? 0,
    named: namedCustomerOf(sale) !== null,
  });

/** What goes with every payment call and every completed sale. */
export function saleMetadata(sale: CheckoutSale): SaleRecord {
  const { customer, coupon, fulfillmentMode } = sale;
  const named = namedCustomerOf(sale);
  const own: SaleRecord = {
    ...sale.register,
    ...saleTotals(sale.items, sale.chargeCents),
    customerId: customer?.id,
    ...(named &&
      ({
        customer_id: named.id,
        customerName: named.name,
        institutionName: named.institution_name || named.employer_institution_name,
        departmentName: named.department_name,
      } satisfies Partial<SaleRecord>)),
    isWalkIn: named === null,
    fulfillmentMode,
    fulfillment_mode: fulfillmentMode,
    ...(fulfillmentMode === 'deliver_later' &&
      sale.warehouseId &&
      buildDeliverySourcePatch({
        fulfillmentMode,
        fulfillmentSourceType: 'warehouse',
        fulfillmentSourceLocationId: sale.warehouseId,
      })),
  };
  return {
    ...mergePartnerBookSaleMetadata(own, sale.partnerPricing, customer?.id, sale.salePartnerId),
    ...visitMetadata(sale),
    ...(coupon &&
      ({
        coupon_code: coupon.code.trim().toUpperCase(),
        coupon_discount_cents: coupon.discountCents,
        partner_benefit_claimed: true,
        pos_partner_benefit_validation: coupon.validation,
      } satisfies Partial<SaleRecord>)),
  };
}

const WALLET_DETAILS = [
  'tax_breakdown',
  'partner_id',
  'price_book_id',
  'coupon_code',
  'pos_partner_benefit_validation',
  'fulfillment_source_type',
  'fulfillment_source_location_id',
];

/** A wallet's sale is made by the server, which would otherwise know less of it than of any other. */
export const walletSaleDetails = (sale: CheckoutSale): Metadata =>
  Object.fromEntries(Object.entries(saleMetadata(sale)).filter(([key]) => WALLET_DETAILS.includes(key)));

function visitMetadata({ activeVisit, fulfillmentMode }: CheckoutSale): Partial<SaleRecord> {
  if (!activeVisit?.visitId) return {};
  const source = { channel: 'field', visit_id: activeVisit.visitId, type: 'pos', platform: 'pos' };
  if (fulfillmentMode !== 'take_now') return { visit_id: activeVisit.visitId, source };
  const locationId = activeVisit.bagLocationId ?? null;
  const van = { fulfillment_source_type: 'agent_bag', fulfillment_source_location_id: locationId } as const;
  return {
    visit_id: activeVisit.visitId,
    fulfillmentSourceType: 'agent_bag',
    fulfillmentSourceLocationId: locationId,
    ...van,
    source: { ...source, ...van },
  };
}

export interface Tendered {
  id: string;
  method: TenderId;
  reference?: string;
  status?: 'completed' | 'pending';
  email?: string | null;
  phone?: string | null;
  metadata: Metadata;
}

/** The sale that was just made, as its receipt is printed from. */
export function completedSale(sale: CheckoutSale, tendered: Tendered, completedAtMs: number) {
  const { tax_cents, tax_breakdown } = saleTotals(sale.items, sale.chargeCents);
  return {
    id: tendered.id,
    store_id: sale.register.store_id,
    cashier_id: sale.register.cashier_id,
    cashier_name: sale.register.cashier_name,
    transaction_date: completedAtMs,
    total_amount_cents: sale.chargeCents,
    tax_cents,
    tax_breakdown,
    calc_version: SALE_CALC_VERSION,
    payment_method: tendered.method,
    payment_reference: tendered.reference,
    status: tendered.status ?? 'completed',
    items: sale.items.map((item) => ({
      ...item,
      selected_uom_abbreviation: item.selected_uom_abbreviation ?? item.measure,
    })),
    synced: false,
    customer_email: tendered.email || sale.customer?.email || undefined,
    customer_phone: tendered.phone || sale.customer?.phone || undefined,
    metadata: { ...saleMetadata(sale), ...tendered.metadata },
  };
}

export type CompletedSale = ReturnType<typeof completedSale>;
