import type { ServerTransfer } from '@/lib/stock/transfer';

type Ends = Omit<ServerTransfer, 'items'>;

/** "Floor" says nothing where two outlets have one. */
const placeOf = (place: string | null | undefined, outlet: string | null | undefined, isElsewhere: boolean): string =>
  [place, isElsewhere || !place ? outlet : ''].filter(Boolean).join(', ');

/** "Tema Warehouse → Floor, Adom Corner Shop" */
export function transferRouteText(transfer: Ends): string {
  const isElsewhere = transfer.destination_store_id !== transfer.store_id;
  const from = placeOf(transfer.source_location_name, transfer.source_store_name, false);
  const to = placeOf(transfer.destination_location_name, transfer.destination_store_name, isElsewhere);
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
