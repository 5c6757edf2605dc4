import { isRecord } from '@/lib/values/guards';
import { isTenderId, TENDER_IDS, type TenderId, tendersThat } from './tenders';

// Which tenders a till offers, and which of them go onto the customer's account.

/** Those that an outlet switches at its tills. */
export const SWITCHED_TENDERS = tendersThat(({ tillSwitch }) => tillSwitch !== null);
export const LEDGER_METHOD_IDS = tendersThat(({ paysAccounts }) => paysAccounts);

/** The platform's policy, by the names the server uses. */
export interface PosPaymentPolicy {
  /** What a till offers when its outlet has made no choice. */
  defaults: TenderId[];
  /** What the platform allows at all. */
  global_enabled: TenderId[];
  ledger_enabled: TenderId[];
}

/** An outlet's own choice. */
export interface StorePaymentOverride {
  methods: TenderId[];
  ledger_enabled: TenderId[];
}

export const knownMethodIds = (list: unknown): TenderId[] =>
  Array.isArray(list) ? [...new Set(list.filter(isTenderId))] : [];

export const ledgerMethodIds = (list: unknown): TenderId[] =>
  knownMethodIds(list).filter((id) => LEDGER_METHOD_IDS.includes(id));

const orElse = <T>(list: T[], fallback: readonly T[]): T[] => (list.length > 0 ? list : [...fallback]);

/** Each list that is missing or names nothing known is the default policy's. */
export function parseRemotePosPaymentPolicy(value: unknown): PosPaymentPolicy {
  const policy = isRecord(value) ? value : {};
  return {
    defaults: orElse(knownMethodIds(policy.defaults), ['cash']),
    global_enabled: orElse(knownMethodIds(policy.global_enabled), TENDER_IDS),
    ledger_enabled: orElse(ledgerMethodIds(policy.ledger_enabled), LEDGER_METHOD_IDS),
  };
}

export function parseStorePaymentOverride(value: unknown): StorePaymentOverride {
  if (!isRecord(value)) return { methods: knownMethodIds(value), ledger_enabled: [] };
  return { methods: knownMethodIds(value.methods), ledger_enabled: ledgerMethodIds(value.ledger_enabled) };
}

function effectiveMethods(policy: PosPaymentPolicy, override: unknown): TenderId[] {
  const allowed = (ids: TenderId[]) => ids.filter((id) => policy.global_enabled.includes(id));
  return orElse(allowed(orElse(parseStorePaymentOverride(override).methods, policy.defaults)), allowed(['cash']));
}

/** An override without a ledger list has made no choice; one with an empty list has switched all off. */
export function effectiveLedgerMethods(policy: PosPaymentPolicy, override: unknown): TenderId[] {
  if (override === null || override === undefined || Array.isArray(override)) return policy.ledger_enabled;
  if (!isRecord(override)) return [];
  if (!Array.isArray(override.ledger_enabled)) return policy.ledger_enabled;
  return ledgerMethodIds(override.ledger_enabled).filter((id) => policy.ledger_enabled.includes(id));
}

export interface MethodSources {
  policy: PosPaymentPolicy;
  override: unknown;
  overrideUpdatedAt: number | null;
  /** The server's ready-made answer for the outlet. */
  allowed: { methods: TenderId[]; cachedAt: number | null } | null;
}

/** The newer of the server's answer and the outlet's override decides. Never empty: a till can always take cash. */
export function methodsForTill({ policy, override, overrideUpdatedAt, allowed }: MethodSources): TenderId[] {
  const answered = allowed?.methods ?? [];
  const cachedAt = allowed?.cachedAt ?? null;
  if (answered.length > 0 && cachedAt !== null && (overrideUpdatedAt === null || overrideUpdatedAt < cachedAt)) {
    return answered;
  }
  if (answered.length === 0 && parseStorePaymentOverride(override).methods.length === 0) return ['cash'];
  return orElse(effectiveMethods(policy, override), ['cash']);
}
