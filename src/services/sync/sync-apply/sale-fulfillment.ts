import { readRecord, type ServerRow } from '@/lib/values/server-row';

// Which fulfilment status of a sale stays when the server's copy arrives. "not_required" also means "I don't know": the
// till's side of a sale carries it, and it must not wipe out where the order really stands.

const ONLINE_CHANNELS = ['online_b2c', 'online_b2b'];

const lower = (value: unknown) => (typeof value === 'string' ? value.trim().toLowerCase() : '');

/** A status that says where the goods are. */
function isReal(status: unknown): boolean {
  const text = lower(status);
  return text !== '' && text !== 'not_required';
}

export function isOnlineMarketplaceSale(sale: ServerRow): boolean {
  return (
    lower(sale.origin_platform) === 'marketplace' ||
    ONLINE_CHANNELS.includes(lower(sale.channel)) ||
    lower(readRecord(sale.source)?.platform) === 'marketplace'
  );
}

/** Money received on an account: nothing is to be handed over, whatever either status says. */
function isPaymentOnly(sale: ServerRow): boolean {
  const source = readRecord(sale.source);
  const paymentOnly = source?.payment_only ?? sale.payment_only;
  const type = source?.type ?? readRecord(source?.source)?.type;
  return [true, 1, 'true', '1'].some((yes) => yes === paymentOnly) || lower(type) === 'account_collect';
}

export function resolveIncomingSaleFulfillmentStatus(sale: ServerRow, stored: string | null | undefined): string {
  if (isPaymentOnly(sale)) return 'not_required';
  const incoming = sale.fulfillment_status ?? sale.fulfillmentStatus;
  if (typeof incoming === 'string' && isReal(incoming)) return incoming.trim();
  if (stored && isReal(stored)) return stored.trim();
  return isOnlineMarketplaceSale(sale) ? 'placed' : 'not_required';
}

export interface SaleVersions {
  existingVersion?: number | null;
  incomingVersion?: number | null;
  existingFulfillment?: unknown;
  incomingFulfillment?: unknown;
}

/** True when the stored sale is to be left as it is. */
export function shouldSkipSaleApply(sale: SaleVersions): boolean {
  const stored = sale.existingVersion || 0;
  const incoming = sale.incomingVersion || 1;
  if (stored !== incoming) return stored > incoming;
  return !(lower(sale.existingFulfillment) === 'not_required' && isReal(sale.incomingFulfillment));
}

/** `isPaymentOnly` in SQL, over a sale's `source`. Text that isn't JSON says nothing. */
export function sqlIsPaymentOnly(source: string): string {
  const type = `COALESCE(json_extract(${source}, '$.type'), json_extract(${source}, '$.source.type'), '')`;
  return `CASE WHEN json_valid(${source}) THEN COALESCE(json_extract(${source}, '$.payment_only'), 0) IN (1, 'true', '1')
      OR LOWER(${type}) = 'account_collect' ELSE 0 END`;
}

/** The same rule inside the upsert, for a status that changed after the stored sale was read. */
export const SALE_FULFILLMENT_UPSERT_SQL = `CASE
    WHEN excluded.fulfillment_status = 'not_required'
      AND LOWER(COALESCE(sales.fulfillment_status, '')) NOT IN ('', 'not_required')
      AND NOT ${sqlIsPaymentOnly('excluded.source')}
    THEN sales.fulfillment_status ELSE excluded.fulfillment_status END`;

const DONE_STATUSES = ['delivered', 'fulfilled'];
const OPEN_STATUSES = ['placed', 'pending', 'processing', 'packing', 'assigned', 'packed', 'shipped'];

/** What a fulfilment status makes of the sale as a whole; other words leave its lifecycle as it is. */
export function lifecycleOfFulfillment(status: string): 'completed' | 'open' | null {
  if (DONE_STATUSES.includes(status)) return 'completed';
  return OPEN_STATUSES.includes(status) ? 'open' : null;
}

/** The till keeps a sale's fulfilment status in the metadata of its transaction, under either name. */
export function fulfillmentStatusOfTransaction(metadata: unknown): string | null {
  const record = readRecord(metadata);
  const [status] = [record?.fulfillmentStatus, record?.fulfillment_status].filter(
    (word) => typeof word === 'string' && word.trim() !== '',
  );
  return typeof status === 'string' ? status.trim() : null;
}

/** The same in SQL. */
export function sqlFulfillmentStatusOfTransaction(metadata: string): string {
  const word = (key: string) => `CASE json_type(${metadata}, '$.${key}')
      WHEN 'text' THEN NULLIF(TRIM(json_extract(${metadata}, '$.${key}')), '') END`;
  return `CASE WHEN json_valid(${metadata}) THEN COALESCE(${word('fulfillmentStatus')}, ${word('fulfillment_status')}) END`;
}

export interface TillSaleStatus {
  origin_platform?: unknown;
  fulfillment_status?: unknown;
}

/** A till sale that knows nothing of its goods, while its transaction has them on their way. */
export function isThinPosSale(sale: TillSaleStatus, status: string | null): boolean {
  return (
    (lower(sale.origin_platform) || 'pos') === 'pos' &&
    !isReal(sale.fulfillment_status) &&
    OPEN_STATUSES.includes(lower(status)) &&
    lower(status) !== lower(sale.fulfillment_status)
  );
}
