import { getCashOnlyMethods, offlineMethodsOf, type PaymentMethodOption } from '@/lib/sales/tenders';
import { resolveStorePosPaymentMethods } from '@/services/settings/pos-payment-policy';

/** The outlet's tenders that need no network; cash alone without an outlet. */
export async function buildOfflineMethods(storeId?: string | null): Promise<PaymentMethodOption[]> {
  return storeId ? offlineMethodsOf(await resolveStorePosPaymentMethods(storeId)) : getCashOnlyMethods();
}
