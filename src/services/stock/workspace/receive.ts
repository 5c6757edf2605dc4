import { isAlreadyDone } from '@/lib/api/api-error';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { dollarsToCents } from '@/lib/money';
import { isOnline } from '@/lib/network';
import { NO_SUPPLIER_REASON, type ReceiveFlatLine } from '@/lib/stock/receive';
import { NO_PLACE_REASON, NO_QTY_REASON, placeById, type StockloomSnapshot } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';
import { createConsignment, type NewConsignment, receiveConsignment } from '../stock-documents';
import { type Can, type CommandFailure, type LiveCommandDeps, type LiveCommandResult, refusal } from './context';
import { resolveLineQty } from './resolve-line';

export const RECEIVE_DENIED_REASON = 'You cannot receive stock.';
export const RECEIVE_OFFLINE_REASON = 'Connect to receive stock.';

export const canReceiveStock = (can: Can): boolean => can('warehouse', 'update');

export interface ReceiveInput {
  referenceNumber?: string;
  /** Its date on this device's calendar is the delivery date. */
  receivedAt?: string;
  /** A save that comes again with its key stocks nothing twice. */
  idempotencyKey?: string;
  lines: readonly ReceiveFlatLine[];
}

/** Posts one consignment for each supplier and place, and gives the id of the first. */
export async function saveReceive(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  input: ReceiveInput,
): Promise<LiveCommandResult> {
  if (!canReceiveStock(context.can)) return refusal(RECEIVE_DENIED_REASON);
  if (!(await isOnline())) return refusal(RECEIVE_OFFLINE_REASON);
  const consignments = planConsignments(context.storeId, snapshot, input);
  if (!Array.isArray(consignments)) return consignments;

  let firstId: string | undefined;
  for (const consignment of consignments) {
    const posted = await postConsignment(consignment);
    if (!posted.ok) return { ...posted, id: posted.id ?? firstId };
    firstId ??= posted.id;
  }
  return firstId ? { ok: true, id: firstId } : refusal(NO_QTY_REASON);
}

function planConsignments(
  storeId: string,
  snapshot: StockloomSnapshot,
  input: ReceiveInput,
): NewConsignment[] | CommandFailure {
  const key = input.idempotencyKey?.trim();
  const planned = new Map<string, NewConsignment>();
  for (const line of input.lines) {
    if (!line.supplierId) return refusal(NO_SUPPLIER_REASON);
    if (!placeById(snapshot.locations, line.placeId)) return refusal(NO_PLACE_REASON);
    const resolved = resolveLineQty(snapshot, line);
    if (!resolved.ok) return resolved;
    const group = `${line.supplierId}:${line.placeId}`;
    const item = {
      product_id: resolved.productId,
      uom_id: resolved.uomId,
      quantity_ordered: resolved.qtyInUom,
      cost_per_unit: line.unitCostGhs === null ? null : dollarsToCents(line.unitCostGhs),
    };
    planned.set(group, {
      store_id: storeId,
      supplier_id: line.supplierId,
      reference_number: input.referenceNumber?.trim() || `RCV-${String(Date.now()).slice(-6)}`,
      expected_delivery_date: calendarYmd(new Date(input.receivedAt || Date.now())),
      destination_location_id: line.placeId,
      items: [...(planned.get(group)?.items ?? []), item],
    });
  }
  // By their number: a changed place or supplier makes no second delivery.
  return [...planned.values()].map((consignment, at) => ({
    ...consignment,
    ...(key && { idempotency_key: `${key}:${at + 1}` }),
  }));
}

async function postConsignment(request: NewConsignment): Promise<LiveCommandResult> {
  let id: string | undefined;
  try {
    ({ id } = await createConsignment(request));
    await receiveConsignment(id);
    return { ok: true, id };
  } catch (error) {
    const isDone = isAlreadyDone(error) && { isDone: true as const };
    if (!id) return refusal(messageOr(error, 'Could not create receive.'), { stage: 'create', ...isDone });
    return refusal(messageOr(error, 'Receive was created but not posted.'), { id, stage: 'receive' });
  }
}
