/*
 * Reads, writes and applies an outlet's delivery pricing. Parsing accepts stored text or an object
 * and always returns a complete policy, so the charge can be worked out without further checks.
 */
import { isRecord } from '@/lib/values/guards';

export type DeliveryPricingMode = 'manual' | 'flat_rate' | 'free_over_threshold';

/** How an outlet charges for delivery. It is stored as text in `store_settings.delivery_pricing_policy`. */
export interface DeliveryPricingPolicy {
  mode: DeliveryPricingMode;
  flat_fee_cents: number;
  /** Only with "free_over_threshold". */
  free_delivery_threshold_cents: number | null;
}

export const DEFAULT_DELIVERY_PRICING_POLICY: DeliveryPricingPolicy = {
  mode: 'manual',
  flat_fee_cents: 0,
  free_delivery_threshold_cents: null,
};

export function parseDeliveryPricingPolicy(value: unknown): DeliveryPricingPolicy {
  const stored = typeof value === 'string' ? parsed(value) : value;
  // Unreadable text ends up here as null. The default is copied so that a caller who changes the
  // result does not change the shared constant.
  if (!isRecord(stored)) return { ...DEFAULT_DELIVERY_PRICING_POLICY };
  const { mode: named, flat_fee_cents: fee, free_delivery_threshold_cents: threshold } = stored;
  const mode = named === 'flat_rate' || named === 'free_over_threshold' ? named : 'manual';
  // Missing and empty thresholds are caught before wholeCents, which would turn them into 0 and
  // lose the difference from null.
  const hasThreshold = mode === 'free_over_threshold' && threshold != null && threshold !== '';
  return {
    mode,
    flat_fee_cents: wholeCents(fee),
    free_delivery_threshold_cents: hasThreshold ? wholeCents(threshold) : null,
  };
}

export const stringifyDeliveryPricingPolicy = ({
  mode,
  flat_fee_cents,
  free_delivery_threshold_cents,
}: DeliveryPricingPolicy): string => JSON.stringify({ mode, flat_fee_cents, free_delivery_threshold_cents });

export function getSuggestedDeliveryChargeCents(policy: DeliveryPricingPolicy, amountCents: number): number {
  if (policy.mode === 'flat_rate') return policy.flat_fee_cents;
  if (policy.mode !== 'free_over_threshold') return 0;
  const threshold = policy.free_delivery_threshold_cents ?? 0;
  // A threshold of 0 or null never makes delivery free. With a threshold of 20000 and a fee of
  // 1500, an order of 20000 pays nothing and one of 19999 pays 1500.
  return threshold > 0 && amountCents >= threshold ? 0 : policy.flat_fee_cents;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Numeric text is accepted and rounded; negative, infinite and unreadable values become 0.
 */
function wholeCents(value: unknown): number {
  const cents = Math.round(Number(value ?? 0));
  return Number.isFinite(cents) ? Math.max(0, cents) : 0;
}
