/*
 * Puts together the tenders that an outlet can offer, from those built on the device and those the
 * server lists, and fetches the Paystack settings. The last answers stay in memory for five
 * minutes and also serve as the fallback when a request fails. Fetching the methods also passes
 * the payment policy and the outlet's allowed methods on to be cached by the settings service.
 */
import { parseRemotePosPaymentPolicy } from '@/lib/sales/payment-policy';
import { mergeOfflineAndOnlineMethods, type PaymentMethodOption } from '@/lib/sales/tenders';
import { isRecord } from '@/lib/values/guards';
import { buildOfflineMethods } from '@/services/sales/tenders/offline-methods';
import { cacheGlobalPosPaymentPolicy, cacheStorePaymentMethods } from '@/services/settings/pos-payment-policy';
import { type Answer, getAnswer, textOf } from './answers';

const FRESH_MS = 300_000;

export interface PaymentProviderConfig {
  publicKey?: string;
  callbackUrl?: string;
  channels: string[];
  defaultProvider?: string;
  providers: unknown;
}

/**
 * Holds one outlet at a time: fetching for another replaces it.
 */
let online: { storeId: string | null; methods: PaymentMethodOption[] } | null = null;
let config: PaymentProviderConfig | null = null;
/** Of either: the payment sheet asks for both together. */
let fetchedAt = 0;

/**
 * The distance counts in both directions. If the device's clock is set back an hour, the age is
 * -3,600,000, which without Math.abs would pass as fresh until the clock caught up.
 */
const isFresh = () => Math.abs(Date.now() - fetchedAt) < FRESH_MS;

export function clearCache(): void {
  online = null;
  config = null;
  fetchedAt = 0;
}

/**
 * A method is enabled unless the server says false, and one without a name shows its id.
 */
const toOption = (method: Answer): PaymentMethodOption => ({
  id: String(method.id),
  name: textOf(method.name) ?? String(method.id),
  enabled: method.enabled !== false,
  description: textOf(method.description) ?? '',
  icon: method.id === 'card' ? '💳' : '📱',
  requiresOnline: true,
});

/** The tenders of an outlet, with and without a network. Never fails: what the server can't say is left out. */
export async function getPaymentMethods(
  force = false,
  { storeId = null }: { storeId?: string | null } = {},
): Promise<PaymentMethodOption[]> {
  // Built on each call, also when the server's part comes from memory.
  const offline = await buildOfflineMethods(storeId);
  // Methods of another outlet are no use here, neither as a fresh answer nor as the fallback
  // below.
  const cached = online?.storeId === storeId ? online.methods : null;
  if (!force && cached && isFresh()) return mergeOfflineAndOnlineMethods(offline, cached);
  try {
    const answer = await getAnswer(`/payments/methods${storeId ? `?store_id=${encodeURIComponent(storeId)}` : ''}`);
    if (answer.pos_payment_policy) {
      await cacheGlobalPosPaymentPolicy(parseRemotePosPaymentPolicy(answer.pos_payment_policy));
    }
    if (storeId && Array.isArray(answer.allowed_methods)) {
      await cacheStorePaymentMethods(storeId, answer.allowed_methods);
    }
    // The server's cash and cod entries are left out, so that those two can only come from the
    // offline list.
    const methods = (Array.isArray(answer.methods) ? answer.methods : [])
      .filter(isRecord)
      .filter(({ id }) => id !== 'cash' && id !== 'cod')
      .map(toOption);
    online = { storeId, methods };
    fetchedAt = Date.now();
    return mergeOfflineAndOnlineMethods(offline, methods);
  } catch (error) {
    console.warn('Error fetching payment methods:', error);
    // The fallback may be older than five minutes, and it serves a forced call too.
    return mergeOfflineAndOnlineMethods(offline, cached ?? []);
  }
}

/**
 * When the request fails, the earlier settings are returned whatever their age, or null if there
 * were none.
 */
export async function getPaystackConfig(force = false): Promise<PaymentProviderConfig | null> {
  if (!force && config && isFresh()) return config;
  try {
    const answer = await getAnswer('/payments/config');
    config = {
      publicKey: textOf(answer.paystack_public_key) ?? textOf(answer.publicKey),
      callbackUrl: textOf(answer.callbackUrl),
      channels: Array.isArray(answer.channels) ? answer.channels.map(String) : ['card', 'mobile_money'],
      defaultProvider: textOf(answer.default_provider),
      providers: answer.providers,
    };
    fetchedAt = Date.now();
  } catch (error) {
    console.warn('Error fetching Paystack config:', error);
  }
  return config;
}
