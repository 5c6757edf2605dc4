import type { ReceivePreview, ServerTransfer, ServerTransferItem } from '@/lib/stock/transfer';
import { apiClient, ofOutlet } from '@/services/api';
import { requestSync } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';

// Deliveries and transfers are the server's. What they move reaches this device by sync, which lays unsent sales on top;
// copied from an answer, the server's figure would wipe those out.

export interface NewConsignment {
  store_id: string;
  supplier_id: string;
  reference_number: string;
  /** "YYYY-MM-DD": the day on which it came. */
  expected_delivery_date: string;
  destination_location_id: string;
  idempotency_key?: string;
  /** Quantity and cost, in cents, are of the named unit. */
  items: readonly { product_id: string; uom_id: string; quantity_ordered: number; cost_per_unit: number | null }[];
}

export interface Consignment {
  id: string;
  reference_number: string | null;
  vendor_name: string | null;
  /** Told to a person by `deliveryStatusLabel`. */
  status: string | null;
  created_at: string;
  /** On the day that was entered; missing until it is posted. */
  received_at?: string | null;
  /** In cents. Null where nobody knows. */
  total_cost: number | null;
  destination_location_name?: string | null;
  /** Of one that waits to be posted. */
  items?: readonly ServerTransferItem[];
  /** It isn't posted yet: these were counted since the day on which it came, and a person has to say whether they are in the stock. */
  counted_since?: readonly { id: string; name: string }[];
}

/** Given the names of products. Yes: they are in the stock already, and aren't added again. */
export type AskIfCounted = (names: string[]) => Promise<boolean>;

export interface NewTransfer {
  source_store_id: string;
  /** May be another outlet of the organisation. */
  destination_store_id: string;
  source_location_id: string;
  destination_location_id: string;
  notes?: string;
  idempotency_key?: string;
  items: readonly { product_id: string; uom_id: string; quantity: number }[];
}

/** No table: the name under which a step of a delivery or a transfer is announced. */
export const STOCK_DOCUMENTS = 'stock_documents';

const announceStep = () =>
  localDataEvents.emit({ source: 'local-write', reason: 'stock-document-step', tables: [STOCK_DOCUMENTS] });

async function create<Made>(kind: string, request: { idempotency_key?: string }): Promise<Made> {
  try {
    const repeats = request.idempotency_key ? ({ retry: 'idempotent' } as const) : {};
    return await apiClient.post<Made>(`/warehouse/${kind}`, request, undefined, repeats);
  } finally {
    announceStep();
  }
}

/** The server takes each step of a document once, however often it is asked. */
async function advance<Document>(
  kind: string,
  id: string,
  step: string,
  storeId?: string,
  said: object = {},
): Promise<Document> {
  const path = `/warehouse/${kind}/${encodeURIComponent(id)}/${step}`;
  try {
    return await apiClient.post<Document>(path, said, ofOutlet(storeId), { retry: 'idempotent' });
  } finally {
    // Also without an answer the goods may have moved.
    requestSync();
    announceStep();
  }
}

export const createConsignment = (request: NewConsignment) => create<Consignment>('consignments', request);
/** Without its outlet it is looked for at the session's, which another tab may have moved. */
export async function receiveConsignment(id: string, storeId?: string, askIfCounted?: AskIfCounted) {
  const receive = (said: object) => advance<Consignment>('consignments', id, 'receive', storeId, said);
  if (!askIfCounted) return receive({});
  const answer = await receive({ may_ask: true });
  const { counted_since: counted = [] } = answer;
  if (counted.length === 0) return answer;
  const areThere = await askIfCounted(counted.map(({ name }) => name));
  return receive({ in_stock: areThere ? counted.map((product) => product.id) : [] });
}

/** The outlet's: those that aren't posted yet and the newest of the others, newest first. */
export const listConsignments = (storeId?: string) =>
  apiClient.get<Consignment[]>('/warehouse/consignments', ofOutlet(storeId));

/** Those that leave the outlet or come to it, and haven't arrived. They come without their items. */
export const listOpenTransfers = (storeId?: string) =>
  apiClient.get<Omit<ServerTransfer, 'items'>[]>('/warehouse/transfers', ofOutlet(storeId));

export interface TransferOutlet {
  id: string;
  name: string;
  /** Null while the outlet has no place for goods. */
  floor_location_id: string | null;
}

/** The outlets of the organisation, to which goods can be sent. */
export const getStores = () => apiClient.get<TransferOutlet[]>('/warehouse/stores');

export const getTransfer = (id: string) =>
  apiClient.get<ServerTransfer>(`/warehouse/transfers/${encodeURIComponent(id)}`);

export const previewReceiveTransfer = (id: string) =>
  apiClient.get<ReceivePreview>(`/warehouse/transfers/${encodeURIComponent(id)}/receive-preview`);

export const createTransfer = (request: NewTransfer) => create<ServerTransfer>('transfers', request);
export const shipTransfer = (id: string) => advance<ServerTransfer>('transfers', id, 'ship');
export const receiveTransfer = (id: string) => advance<ServerTransfer>('transfers', id, 'receive');
/** Goods that were shipped go back to their source. A received transfer is refused with `TRANSFER_RECEIVED`. */
export const cancelTransfer = (id: string) => advance<ServerTransfer>('transfers', id, 'cancel');
