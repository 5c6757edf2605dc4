/** The merchant record of a snapshot; older servers call it the business. */
export function pickBootstrapMerchant<Merchant>(
  payload: { merchant?: Merchant | null; business?: Merchant | null } | null | undefined,
): Merchant | null {
  return payload?.merchant ?? payload?.business ?? null;
}
