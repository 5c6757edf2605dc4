/*
 * Holds the choices for who pays a delivery fee and derives from them the fee's state and what the
 * store may still collect. Values of unknown type are narrowed by the guards, and the normalizers
 * replace an unknown one with a neutral default. The totals for goods and for the fee are worked
 * out separately.
 */
import { numberOr } from '@/lib/values/server-row';

// Who pays an order's delivery fee, and the state of that fee.

export const DELIVERY_SETTLEMENT_OPTIONS = [
  {
    id: 'courier_direct',
    label: 'Customer → courier',
    hint: 'Customer pays the courier directly. Store only tracks the amount.',
  },
  { id: 'store_absorb', label: 'Store absorbs', hint: 'Store comps delivery. Customer is not charged.' },
  { id: 'store_collect', label: 'Customer → store', hint: 'Store collects the fee (may pay courier later).' },
] as const;

/**
 * "unset" is a valid value but not one of the options, so a list built from them doesn't offer it.
 */
export type DeliverySettlement = 'unset' | (typeof DELIVERY_SETTLEMENT_OPTIONS)[number]['id'];

const PAYMENT_STATUS_LABELS = {
  not_applicable: 'External / n/a',
  unpaid: 'Fee unpaid',
  collected: 'Fee collected',
  absorbed: 'Absorbed',
} as const;

export type DeliveryPaymentStatus = keyof typeof PAYMENT_STATUS_LABELS;

const optionOf = (settlement: unknown) => DELIVERY_SETTLEMENT_OPTIONS.find(({ id }) => id === settlement);

export const isDeliverySettlement = (value: unknown): value is DeliverySettlement =>
  value === 'unset' || optionOf(value) !== undefined;

/**
 * Checks own keys only, so an inherited name such as "toString" isn't accepted as a status.
 */
export const isDeliveryPaymentStatus = (value: unknown): value is DeliveryPaymentStatus =>
  typeof value === 'string' && Object.hasOwn(PAYMENT_STATUS_LABELS, value);

export const normalizeDeliverySettlement = (value: unknown): DeliverySettlement =>
  isDeliverySettlement(value) ? value : 'unset';

export const normalizeDeliveryPaymentStatus = (value: unknown): DeliveryPaymentStatus =>
  isDeliveryPaymentStatus(value) ? value : 'not_applicable';

export const deliverySettlementLabel = (settlement: unknown): string => optionOf(settlement)?.label ?? 'Not set';

export const deliveryPaymentStatusLabel = (status: unknown): string =>
  PAYMENT_STATUS_LABELS[normalizeDeliveryPaymentStatus(status)];

/** Choosing "Customer → store" once more never loses a fee that was collected. */
export function paymentStatusForSettlement(settlement: unknown, currentStatus?: unknown): DeliveryPaymentStatus {
  // The settlement decides first, so changing to "store_absorb" replaces even a collected status.
  if (settlement === 'store_absorb') return 'absorbed';
  // Covers "courier_direct", "unset" and unknown values alike: the store has no fee of its own to
  // follow there.
  if (settlement !== 'store_collect') return 'not_applicable';
  return currentStatus === 'collected' ? 'collected' : 'unpaid';
}

type Cents = number | null;

/** The goods alone, without the delivery fee. */
export function merchandiseTotalCents(order: {
  subtotalCents?: Cents;
  taxCents?: Cents;
  discountCents?: Cents;
}): number {
  // Missing amounts count as 0, and a discount larger than the rest can't make the total negative:
  // 10000 plus 1500 less 12000 gives 0.
  return Math.max(0, numberOr(order.subtotalCents, 0) + numberOr(order.taxCents, 0) - numberOr(order.discountCents, 0));
}

export function storeCollectableDeliveryCents(order: {
  settlement?: unknown;
  paymentStatus?: unknown;
  shippingCents?: Cents;
}): number {
  // Only a fee that the store collects itself can be due to it, and once collected it must not be
  // asked for again.
  if (order.settlement !== 'store_collect' || order.paymentStatus === 'collected') return 0;
  return Math.max(0, numberOr(order.shippingCents, 0));
}
