import { wholeCents } from '@/lib/sales/cents';
import { isRecord } from '@/lib/values/guards';
import { wordOf } from '@/lib/values/words';

// With which tender a cash-on-delivery sale was collected, so that cash-up counts its money there.

/** The names that reports meet. They differ on purpose from those of `isCodPaymentMethodName`, which decides about money owed. */
const COD_METHOD_NAMES = ['cod', 'cash_on_delivery', 'cash-on-delivery', 'cashondelivery'];

export const isCodMethodName = (name: string | null | undefined): boolean => COD_METHOD_NAMES.includes(wordOf(name));

/** What is taken for an order when it is handed over. */
export const DOOR_TENDERS = ['cash', 'mobile_money'] as const;
export type CodCollectedTender = (typeof DOOR_TENDERS)[number];

/** Some sources were turned into JSON text more than once. */
function unwrap(source: unknown): Record<string, unknown> | null {
  if (typeof source !== 'string') return isRecord(source) ? source : null;
  try {
    return unwrap(JSON.parse(source));
  } catch {
    return null;
  }
}

function tenderOf(record: Record<string, unknown> | null): CodCollectedTender | null {
  const word = wordOf(record?.cod_collected_tender);
  if (word === 'cash') return 'cash';
  return word === 'mobile_money' || word === 'momo' ? 'mobile_money' : null;
}

export function codCollectedTenderFromSource(source: unknown): CodCollectedTender | null {
  const record = unwrap(source);
  return tenderOf(record) ?? tenderOf(unwrap(record?.source));
}

/** What was missing when the money was taken at the door, and wasn't asked for. Null where none was taken there. */
export function leftOutAtTheDoorCents(source: unknown): number | null {
  const outer = unwrap(source);
  const cents = outer?.cod_unsupplied_cents ?? unwrap(outer?.source)?.cod_unsupplied_cents;
  return cents == null ? null : wholeCents(Number(cents));
}

export function cashUpTenderMethod(method: string | null | undefined, source?: unknown): string {
  const name = (method ?? '').trim();
  return (isCodMethodName(name) && codCollectedTenderFromSource(source)) || name;
}
