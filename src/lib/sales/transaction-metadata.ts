/*
 * Turns the loosely keyed metadata of a sale into one fixed shape and answers two questions about
 * it: through which channel the sale came, and whether the row is a sale at all. Parsing reads the
 * stored value into a record once, then picks each field from its possible keys, and what can't be
 * read becomes null instead of an error. The channel and payment checks can also be called alone,
 * on metadata that is already an object.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';

// What a sale's stored metadata says. Tills and the marketplace have written it with different keys.

export type SaleChannel = 'pos' | 'marketplace_b2c' | 'marketplace_b2b' | 'unknown';

type Metadata = Record<string, unknown>;

export interface ParsedTransactionMetadata {
  amountReceivedCents: number | null;
  changeDueCents: number | null;
  fulfillmentStatus: string | null;
  expectedDeliveryAt: string | null;
  deliveredAt: string | null;
  institutionName: string | null;
  departmentName: string | null;
  saleChannel: SaleChannel;
  /**
   * Null when the stored value gave no record, which tells that apart from a record with empty
   * fields.
   */
  raw: Metadata | null;
}

/**
 * An empty object in place of a missing source lets callers read its keys unchecked.
 */
const sourceOf = (metadata: Metadata): Metadata => (isRecord(metadata.source) ? metadata.source : {});

/**
 * A value without usable text is passed over, so a later key can still supply it. The amounts
 * differ: there the first key that isn't null or undefined decides, even if it is unreadable.
 */
const firstText = (...values: unknown[]) => values.map(filledText).find(Boolean) ?? null;

/**
 * "1250" gives 1250 and 12.6 gives 13. A blank text is not converted, since `Number` would make it
 * a real amount of 0; it ends as null.
 */
function amountOf(value: unknown): number | null {
  const amount = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof amount === 'number' && Number.isFinite(amount) ? Math.round(amount) : null;
}

export function parseTransactionMetadata(stored: unknown): ParsedTransactionMetadata {
  const raw = readRecord(stored);
  const m = raw ?? {};
  const source = sourceOf(m);
  return {
    amountReceivedCents: amountOf(
      m.amountReceivedCents ?? m.amount_received_cents ?? m.amountReceived ?? m.amount_received ?? m.amount,
    ),
    changeDueCents: amountOf(m.changeDueCents ?? m.change_due_cents ?? m.changeDue ?? m.change_due ?? m.change),
    fulfillmentStatus: firstText(m.fulfillmentStatus, m.fulfillment_status),
    expectedDeliveryAt: firstText(m.expectedDeliveryAt, m.expected_delivery_at),
    deliveredAt: firstText(m.deliveredAt, m.delivered_at),
    institutionName: firstText(
      source.org_name,
      source.orgName,
      source.institution_name,
      source.institutionName,
      m.institution_name,
      m.institutionName,
    ),
    departmentName: firstText(source.department_name, source.departmentName, m.department_name, m.departmentName),
    saleChannel: resolveSaleChannel(m),
    raw,
  };
}

export function resolveSaleChannel(metadata: Metadata): SaleChannel {
  const source = sourceOf(metadata);
  const [platform, variant, channel] = [source.platform, source.variant, source.channel].map(wordOf);
  // Any one of the three marks a marketplace sale, so an `order_id` outweighs a platform of "pos".
  if (platform !== 'marketplace' && metadata.is_shadow_transaction !== true && !metadata.order_id) {
    return platform === 'pos' || channel === 'in_store' ? 'pos' : 'unknown';
  }
  // Whatever isn't marked b2c counts as b2b, also when neither variant nor channel is given.
  return variant === 'b2c' || channel === 'b2c' ? 'marketplace_b2c' : 'marketplace_b2b';
}

/** Money that a customer paid toward their account. Such a row is never shown or counted as a sale. */
export function isCustomerPaymentRecord(record: { metadata?: unknown } | null | undefined): boolean {
  const metadata = record?.metadata;
  // Metadata still in text form is not parsed here and counts as no payment.
  if (!isRecord(metadata)) return false;
  if ([true, 1, 'true', '1'].some((yes) => yes === metadata.payment_only)) return true;
  // A filled `type` hides the one in the source.
  return wordOf(metadata.type || sourceOf(metadata).type) === 'account_collect';
}
