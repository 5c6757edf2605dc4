import { type ContactField, CUSTOMER_CONTACT_FIELDS } from '@/lib/customers/customer';
import { normalizeId } from '@/lib/ids/normalize-id';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { withoutLocalQueueKeys } from '../outbox/payload-keys';
import type { QueuePayload } from '../outbox/queue-payload';

// Many conflicts need no person: money that the server holds field for field, and older edits of the shop's own records
// that nobody settled. These rules say which.

export const HOUR_MS = 3_600_000;

/** Records of which the saved online version may win by itself after a while. Money never does. */
export const STALE_REVIEW_TYPES = [
  'products',
  'product_categories',
  'store_settings',
  'customers',
  'agent_visits',
] as const;
export type StaleReviewTable = (typeof STALE_REVIEW_TYPES)[number];

interface MoneyFields {
  /** Must be present and agree. */
  required: readonly string[];
  /** Must agree, and may be null. */
  nullable: readonly string[];
}

const fields = (names: string): string[] => names.split(/\s+/).filter(Boolean);

const MONEY_FIELDS = new Map<string, MoneyFields>([
  [
    'credit_transactions',
    {
      required: fields('customer_id amount_cents type'),
      nullable: fields('transaction_id deleted_at cheque_details visit_id'),
    },
  ],
  [
    'sales',
    {
      required: fields(`subtotal_cents tax_cents shipping_cents discount_cents total_cents currency payment_method
        buyer_payment_status amount_paid_cents store_funds_status fulfillment_status lifecycle_status delivery_settlement
        delivery_payment_status tax_breakdown short_supply_goods_cents short_supply_shipping_cents
        marketplace_credit_cents voucher_cents`),
      nullable: fields(`customer_id legacy_transaction_id legacy_order_id shopper_account_id buyer_paid_at
        store_funds_received_at idempotency_key voucher_id deleted_at partner_id price_book_id`),
    },
  ],
  [
    'payments',
    {
      required: fields('transaction_id amount_cents currency status'),
      nullable: fields(`amount shipment_id reference payment_ref payment_method payment_gateway metadata
        double_payment_flagged deleted_at`),
    },
  ],
  [
    'payment_allocations',
    {
      required: fields('customer_id credit_transaction_id sale_id amount_cents status'),
      nullable: fields('deleted_at'),
    },
  ],
  [
    'cash_ups',
    {
      required: fields(`seller_user_id period_start period_end source cash_counted_cents cash_expected_cents
        cash_variance_cents non_cash_summary`),
      nullable: fields(`location_id van_settlement_id device_expected_cents server_expected_cents client_created_at
        confirmed_by confirmed_at`),
    },
  ],
]);

export const IDEMPOTENT_MONEY_TYPES: readonly string[] = [...MONEY_FIELDS.keys()];

const VOID_MARKERS = ['voided_at', 'voided', 'is_void', 'is_voided', 'deleted'];
/** The local tables keep these as JSON text. */
const JSON_COLUMNS = ['cheque_details', 'tax_breakdown', 'metadata', 'non_cash_summary'];

const BOOKKEEPING_KEYS = ['conflict_hint', 'conflict_resolution', 'version', 'updated_at'];
const OUTLET_KEYS = ['store_id', 'tenant_id'];

/** Deep equality. A number never equals its text here. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => sameValue(item, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length && keys.every((key) => Object.hasOwn(b, key) && sameValue(a[key], b[key]))
  );
}

/** Cents may travel as text. */
export function sameField(field: string, a: unknown, b: unknown): boolean {
  if (!field.endsWith('_cents') || a == null || b == null) return sameValue(a, b);
  const cents = wholeCents(a);
  return cents !== null && cents === wholeCents(b);
}

function wholeCents(value: unknown): number | null {
  const isCents = typeof value === 'number' || (typeof value === 'string' && /^-?\d+$/.test(value));
  return isCents && Number.isSafeInteger(Number(value)) ? Number(value) : null;
}

/** The outlet of a row, or null when it names none or two. */
export function conflictRowStore(row: ServerRow): string | null {
  const { tenant_id: tenantId, store_id: storeId } = row;
  if (tenantId != null && storeId != null && tenantId !== storeId) return null;
  const named = tenantId ?? storeId;
  return typeof named === 'string' ? normalizeId(named) : null;
}

export function staleReviewTable(entityType: string): StaleReviewTable | null {
  const table = entityType === 'categories' ? 'product_categories' : entityType;
  return STALE_REVIEW_TYPES.find((type) => type === table) ?? null;
}

export interface QueuedMoney {
  entityType: string;
  entityId: string;
  operation: string;
  payload: QueuePayload;
}

/** True when the server holds exactly what this device wanted to save. */
export function isIdempotentMoneyConflict(queued: QueuedMoney, serverRow: ServerRow, outletId: string): boolean {
  const { entityType, entityId, operation, payload } = queued;
  const money = MONEY_FIELDS.get(entityType);
  if (!money || !['create', 'insert', 'update', 'upsert'].includes(operation)) return false;
  if (!entityId || String(payload.id) !== entityId || String(serverRow.id) !== entityId) return false;
  // Payments name no outlet.
  const hasOutlet = entityType !== 'payments';
  if (hasOutlet && [payload, serverRow].some((row) => conflictRowStore(row) !== outletId)) return false;

  const isNew = operation === 'create' || operation === 'insert';
  const agrees = (field: string, own: unknown) =>
    Object.hasOwn(serverRow, field) && sameField(field, own, serverRow[field]);
  const ignored = [...BOOKKEEPING_KEYS, ...(hasOutlet ? OUTLET_KEYS : [])];
  return (
    money.required.every((field) => payload[field] != null && payload[field] !== '' && agrees(field, payload[field])) &&
    money.nullable.every((field) => agrees(field, isNew ? (payload[field] ?? null) : payload[field])) &&
    VOID_MARKERS.every((field) => sameField(field, payload[field], serverRow[field])) &&
    Object.entries(withoutLocalQueueKeys(payload)).every(([key, own]) => ignored.includes(key) || agrees(key, own))
  );
}

/** True when the local record still is what the server holds, as far as this device keeps its fields. */
export function matchesCurrentMoneyMirror(
  entityType: string,
  localRow: ServerRow,
  serverRow: ServerRow,
  outletId: string,
): boolean {
  const money = MONEY_FIELDS.get(entityType);
  if (!money || (entityType !== 'payments' && conflictRowStore(localRow) !== outletId)) return false;
  return [...money.required, ...money.nullable, ...VOID_MARKERS, 'deleted_at']
    .filter((field) => Object.hasOwn(localRow, field))
    .every((field) => {
      const own = JSON_COLUMNS.includes(field) ? parsedJson(localRow[field]) : localRow[field];
      return Object.hasOwn(serverRow, field) && sameField(field, own, serverRow[field]);
    });
}

function parsedJson(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

const IGNORED_CUSTOMER_KEYS: readonly string[] = [
  ...BOOKKEEPING_KEYS,
  ...OUTLET_KEYS,
  'created_at',
  'institution_name',
  'institution_is_branch',
  'employer_institution_name',
  'department_name',
  'changed_fields',
];

export type CustomerContacts = Partial<Record<ContactField, string | null>>;

/**
 * The server's contact fields, when a queued change of a customer touched nothing else. Null when it did: a credit limit
 * must not be given up without anybody knowing.
 */
export function savedCustomerContacts(
  operation: string,
  localPayload: QueuePayload,
  serverRow: ServerRow,
): CustomerContacts | null {
  if (operation !== 'update' || serverRow.deleted_at !== null) return null;
  const payload = withoutLocalQueueKeys(localPayload);
  const changed = CUSTOMER_CONTACT_FIELDS.filter((field) => field in payload);
  const saved: CustomerContacts = {};
  for (const field of changed) {
    const value = serverRow[field];
    if (value !== null && typeof value !== 'string') return null;
    saved[field] = value;
  }
  const isContact = (key: unknown) => changed.some((field) => field === key);
  const named = payload.changed_fields;
  const namesOnlyContacts = named === undefined || (Array.isArray(named) && named.length > 0 && named.every(isContact));
  const othersAgree = Object.entries(payload).every(
    ([key, own]) => isContact(key) || IGNORED_CUSTOMER_KEYS.includes(key) || sameCustomerField(key, own, serverRow),
  );
  return changed.length > 0 && namesOnlyContacts && othersAgree ? saved : null;
}

function sameCustomerField(key: string, own: unknown, serverRow: ServerRow): boolean {
  if (!Object.hasOwn(serverRow, key)) return false;
  const saved = serverRow[key];
  return key.startsWith('is_') ? Boolean(own) === Boolean(saved) : sameField(key, own, saved);
}
