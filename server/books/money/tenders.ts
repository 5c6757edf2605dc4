/*
 * Narrows the platform's payment methods to those an outlet's settings name, dropping ids outside
 * the policy.
 */
import { LEDGER_METHOD_IDS, SWITCHED_TENDERS } from '../../../src/lib/sales/payment-policy';
import type { Json } from '../../data/rows';
import type { Store } from '../../data/store';
import { asInput } from '../../http/input';

/** What the platform allows at all. */
export const TENDER_POLICY: Readonly<Record<'defaults' | 'global_enabled' | 'ledger_enabled', string[]>> = {
  defaults: [...SWITCHED_TENDERS, 'cod'],
  global_enabled: [...SWITCHED_TENDERS, 'cod'],
  ledger_enabled: [...LEDGER_METHOD_IDS],
};

/** The platform's policy, narrowed by what the outlet has chosen. */
export function tendersOf(store: Store, storeId: string) {
  const chosen = store.get('store_settings', storeId)?.pos_payment_methods;
  // A setting stored as a bare list names methods only, so the ledger then keeps its full policy
  // list.
  const { methods, ledger_enabled } = Array.isArray(chosen) ? asInput({ methods: chosen }) : asInput(chosen);
  // Undefined means that no list was stored: an empty ledger list stays empty, and only a missing
  // one falls back to the policy.
  const within = (list: Json | undefined, known: string[]) =>
    Array.isArray(list) ? list.map(String).filter((id) => known.includes(id)) : undefined;
  // Where only unknown ids were chosen this is empty, and the defaults apply.
  const allowed = within(methods, TENDER_POLICY.global_enabled);
  return {
    allowed_methods: allowed?.length ? allowed : TENDER_POLICY.defaults,
    ledger_enabled: within(ledger_enabled, TENDER_POLICY.ledger_enabled) ?? TENDER_POLICY.ledger_enabled,
  };
}
