import { placeInShop, type ServerTransfer } from '@/lib/stock/transfer';

type Ends = Omit<ServerTransfer, 'items'>;

/** "Tema Warehouse → Floor, Adom Corner Shop" */
export function transferRouteText(transfer: Ends): string {
  const isElsewhere = transfer.destination_store_id !== transfer.store_id;
  const from = placeInShop(transfer.source_location_name, transfer.source_store_name, false);
  const to = placeInShop(transfer.destination_location_name, transfer.destination_store_name, isElsewhere);
  return `${from || 'Source'} → ${to || 'Destination'}`;
}

const STATES = new Map([
  ['pending', 'Waiting to be shipped'],
  ['shipped', 'On its way'],
  ['received', 'Received'],
  ['cancelled', 'Cancelled'],
]);

export const transferStateText = (status: string | null | undefined): string =>
  STATES.get(status?.toLowerCase() ?? 'pending') ?? String(status);
