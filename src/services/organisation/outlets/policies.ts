/*
 * Reads and writes the policies of one outlet, each under its own path below the outlet's. Most
 * loaders let a failed request reject, so that the caller decides what a missing answer means; the
 * credit policy and the online stock sources give a fallback instead. Where the server replaces a
 * value whole, the save reads it again first and lays only the changed parts over it. Nothing is
 * kept between calls.
 */
import { withLocalDb } from '@/db';
import { type DeliveryPricingPolicy, parseDeliveryPricingPolicy } from '@/lib/organisation/delivery-policy';
import {
  onlineMarketplaceCheckoutMethods,
  onlineMarketplaceCheckoutMethodsOrDefault,
} from '@/lib/organisation/online-methods';
import { centsText } from '@/lib/organisation/outlet-form';
import { PAYOUT_NUMBER_CHANGED, type PayoutProfileBody } from '@/lib/organisation/payout-number';
import { type Changes, laidOver } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { ApiError, apiClient } from '@/services/api';

/**
 * Only the id is encoded. `call` goes in as it is, which lets a caller add a query to it, as
 * `loadCheckoutMethods` does.
 */
export const outletPath = (storeId: string, call: string) => `/stores/${encodeURIComponent(storeId)}/${call}`;

export interface CreditPolicyReading {
  block: boolean;
  /** Empty for no limit. */
  limitText: string;
  fromServer: boolean;
}

/**
 * Serves both the server's answer and the local row, as the two share their column names. `Number`
 * makes true and 1 count alike for the block. A limit of 0 cents is still a limit and is turned
 * into text; only null or a missing value gives the empty text that stands for no limit.
 */
function creditReading(policy: unknown, fromServer: boolean): CreditPolicyReading {
  const { block_business_credit_limit: block, default_credit_limit_cents: cents } = isRecord(policy) ? policy : {};
  return {
    block: Number(block) === 1,
    limitText: cents === null || cents === undefined ? '' : centsText(Number(cents)),
    fromServer,
  };
}

/** Never fails: without the server it is this device's copy, which nobody may change a limit from. */
export async function loadCreditPolicy(storeId: string): Promise<CreditPolicyReading> {
  try {
    return creditReading(await apiClient.get(outletPath(storeId, 'business-credit-policy')), true);
  } catch {
    return readLocalCreditPolicy(storeId);
  }
}

/**
 * A missing row and a database that can't be read look the same here: no block, no limit, and
 * `fromServer` false. Callers must look at that flag before they take an empty limit for the
 * outlet's real one.
 */
export async function readLocalCreditPolicy(storeId: string): Promise<CreditPolicyReading> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync(
      'SELECT block_business_credit_limit, default_credit_limit_cents FROM store_settings WHERE store_id = ? LIMIT 1',
      [storeId],
    ),
  ).catch(() => null);
  return creditReading(row, false);
}

/** What is left out stays as it is. */
export const saveCreditPolicy = (
  storeId: string,
  { block, defaultCents }: { block?: 0 | 1; defaultCents?: number | null },
) =>
  apiClient.put(outletPath(storeId, 'business-credit-policy'), {
    block_business_credit_limit: block,
    default_credit_limit_cents: defaultCents,
  });

export async function loadDeliveryPolicy(storeId: string): Promise<DeliveryPricingPolicy> {
  const answer = await apiClient.get<{ delivery_pricing_policy?: unknown }>(
    outletPath(storeId, 'delivery-pricing-policy'),
  );
  return parseDeliveryPricingPolicy(answer.delivery_pricing_policy);
}

/** The server takes the policy whole. */
export async function saveDeliveryPolicy(storeId: string, changes: Changes<DeliveryPricingPolicy>) {
  // Read just before the write, so that a field somebody else changed meanwhile keeps its new
  // value unless it is among `changes`. If this read fails, nothing is written.
  const delivery_pricing_policy = laidOver(await loadDeliveryPolicy(storeId), changes);
  return apiClient.put(outletPath(storeId, 'delivery-pricing-policy'), { delivery_pricing_policy });
}

export const loadDiscountCap = (storeId: string) =>
  apiClient.get<{ max_product_discount_percent: number | null }>(outletPath(storeId, 'product-discount-policy'));

export const saveDiscountCap = (storeId: string, percent: number | null) =>
  apiClient.put(outletPath(storeId, 'product-discount-policy'), { max_product_discount_percent: percent });

export const loadPartnerMinimum = (storeId: string) =>
  apiClient.get<{ block_partner_minimum_order: boolean }>(outletPath(storeId, 'partner-minimum-order-policy'));

export const savePartnerMinimum = (storeId: string, block: boolean) =>
  apiClient.put(outletPath(storeId, 'partner-minimum-order-policy'), { block_partner_minimum_order: block });

/**
 * The fields are optional, so a reader needs a default for each. `snapshot_token` marks the state
 * that was read; the form holds it as `payoutToken` and hands it back with an edit.
 */
export interface PayoutProfile {
  account_number?: string | null;
  masked_account_number?: string | null;
  account_name?: string | null;
  mobile_network?: string | null;
  verification_status?: string | null;
  snapshot_token?: string;
}

/** Null while the outlet has none. */
export async function getStorePayoutProfile(storeId: string): Promise<PayoutProfile | null> {
  const answer = await apiClient.get<{ payout_profile?: PayoutProfile | null }>(outletPath(storeId, 'payout-profile'));
  return answer.payout_profile ?? null;
}

/** Somebody has changed the number since the person saw it. Whose holds is for the person to decide. */
export class PayoutNumberChangedError extends Error {
  override name = 'PayoutNumberChangedError';

  constructor(
    message: string,
    readonly now: PayoutProfile,
  ) {
    super(message);
  }
}

export async function savePayoutProfile(storeId: string, profile: PayoutProfileBody): Promise<void> {
  try {
    await apiClient.put(outletPath(storeId, 'payout-profile'), profile);
  } catch (error) {
    // The refusal becomes its own error only when it has both the code and the profile that holds
    // now, since the person needs that profile to decide. Anything else, a network failure
    // included, is thrown on unchanged.
    const { code, payout_profile: now } = (error instanceof ApiError && error.payload) || {};
    throw code === PAYOUT_NUMBER_CHANGED && isRecord(now)
      ? new PayoutNumberChangedError(messageOr(error, ''), now)
      : error;
  }
}

interface CheckoutMethods {
  global?: unknown;
  effective?: unknown;
}

export const loadCheckoutMethods = (storeId: string) =>
  apiClient.get<CheckoutMethods>(outletPath(storeId, 'marketplace-checkout-payment-methods?variant=b2c'));

/** An outlet that never chose takes all that is offered. */
export function checkoutMethodsOf(answer: CheckoutMethods | null): Record<'offered' | 'online', readonly string[]> {
  // Null, from a failed read, is allowed and gives the default offer. An empty choice can't be
  // told from one never made, so it gives all that is offered as well.
  const offered = onlineMarketplaceCheckoutMethodsOrDefault(answer?.global);
  const chosen = onlineMarketplaceCheckoutMethods(answer?.effective);
  return { offered, online: chosen.length > 0 ? chosen : offered };
}

/** The server takes the list whole. */
export async function switchCheckoutMethods(storeId: string, changes: Record<string, boolean>) {
  // The full list is rebuilt from what is online now. With `a` and `b` online, the changes `a`
  // false and `c` true send `b` and `c`. An id already online isn't added twice, and one not named
  // stays. For an outlet that never chose, the start is the whole offer, so switching one off
  // stores the rest as its choice.
  const { online } = checkoutMethodsOf(await loadCheckoutMethods(storeId));
  const switchedOn = Object.keys(changes).filter((id) => changes[id] && !online.includes(id));
  const methods = [...online.filter((id) => changes[id] !== false), ...switchedOn];
  return apiClient.put(outletPath(storeId, 'marketplace-checkout-payment-methods'), { variant: 'b2c', methods });
}

/**
 * The lists under `pos_payment_policy` say what an outlet may switch; `allowed_methods` and the
 * outer `ledger_enabled` say what this outlet has on. An id can be in one and not in the other.
 */
export interface TillMethods {
  pos_payment_policy: { global_enabled: string[]; ledger_enabled: string[] };
  allowed_methods: string[];
  ledger_enabled: string[];
}

export const loadTillMethods = (storeId: string) =>
  apiClient.get<TillMethods>(outletPath(storeId, 'till-payment-methods'));

/** What isn't named stays as it is. */
export const switchTillMethods = (
  storeId: string,
  changes: { methods: Record<string, boolean>; ledger_enabled: Record<string, boolean> },
) => apiClient.put(outletPath(storeId, 'till-payment-methods'), changes);

export interface OnlineStockSources {
  listed_count: number;
  /** Without `location_id` it is the shop floor. */
  sources: { location_id: string | null; in_stock_count: number; has_stock_history: boolean }[];
}

/** Null when they can't be read. */
export async function fetchOnlineStockSources(storeId: string): Promise<OnlineStockSources | null> {
  try {
    const answer = await apiClient.get<OnlineStockSources | null>(outletPath(storeId, 'online-stock-sources'));
    // An answer without a list of sources counts as unreadable, so that a caller can go through
    // `sources` without a check of its own.
    return Array.isArray(answer?.sources) ? answer : null;
  } catch {
    return null;
  }
}
