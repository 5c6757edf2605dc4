import { ApiError, isAlreadyDone } from '@/lib/api/api-error';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { draftLinesOf, transferRouteError, transferShortageError } from '@/lib/stock/transfer';
import {
  areSameGoods,
  NO_QTY_REASON,
  placeById,
  postedGoodsOf,
  type StockloomPlace,
  type StockloomSnapshot,
} from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';
import { filledText, readRecord, type ServerRow } from '@/lib/values/server-row';
import { cancelTransfer, createTransfer, type NewTransfer, receiveTransfer, shipTransfer } from '../stock-documents';
import { getWarehouses } from '../warehouses';
import { type Can, type CommandFailure, type LiveCommandDeps, type LiveCommandResult, refusal } from './context';
import { resolveLineQty } from './resolve-line';
import {
  noteUnfinishedTransfer,
  readNotedTransfer,
  readUnfinishedTransfer,
  type TransferInput,
  type UnfinishedTransfer,
} from './unfinished-transfer';

export const TRANSFER_DENIED_REASON = 'You cannot transfer stock.';
export const TRANSFER_OFFLINE_REASON = 'Connect to transfer stock.';

export type TransferResult = LiveCommandResult<{ status: 'received'; ref?: string }>;

export const canTransferStock = (can: Can, involvesVan: boolean): boolean =>
  can('warehouse', 'transfer_out') || (involvesVan && can('agents', 'manage'));

/**
 * Creates, ships and receives. The same places and lines after a failure go on where that one stopped. What comes again
 * with its key, from a second tab too, moves nothing twice.
 */
export async function saveTransfer(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  input: TransferInput,
  firstKey: string = newId(),
): Promise<TransferResult> {
  const ends = [input.fromPlaceId, input.toPlaceId].flatMap((id) => placeById(snapshot.locations, id) ?? []);
  const involvesVan = ends.some((place) => place.locationType === 'agent_bag');
  if (!canTransferStock(context.can, involvesVan)) return refusal(TRANSFER_DENIED_REASON);
  if (!(await isOnline())) return refusal(TRANSFER_OFFLINE_REASON);

  const earlier = await readNotedTransfer(context);
  const isUnfinished = earlier !== null && earlier.next !== 'create';
  // Not checked against the source again: what was shipped is no longer there.
  if (isUnfinished && isSameTransfer(earlier.input, input)) return finish(context, earlier);

  const request = (await checkPlaces(context.storeId, input, ends)) ?? planTransfer(context.storeId, snapshot, input);
  if ('reason' in request) return request;
  const stopped = isUnfinished ? await takeBackUnfinishedTransfer(context) : null;
  if (stopped) return stopped;
  // What was taken back is at the source again, which this device hears of by the next sync.
  const draft = { ...input, lines: draftLinesOf(input.lines) };
  const shortage = isUnfinished ? null : transferShortageError(draft, snapshot.productsById, snapshot.balances);
  if (shortage) return refusal(shortage);

  const asked = earlier?.next === 'create' ? earlier : null;
  // The one that was taken back had the first key.
  const key = asked?.key ?? (isUnfinished ? newId() : firstKey);
  await noteUnfinishedTransfer(context, { next: 'create', key, input });
  try {
    const made = await createTransfer({ ...request, idempotency_key: key });
    const first = madeBefore(made);
    const isNew = !asked && made.status !== 'received';
    if (isNew || first.input.lines.length === 0 || isSameTransfer(first.input, input))
      return await finish(context, { ...first, input });
    return await insteadOf(first);
  } catch (error) {
    const answer = isAlreadyDone(error) ? readRecord(error.payload?.answer) : null;
    return answer
      ? insteadOf(madeBefore(answer))
      : refusal(messageOr(error, 'Could not create transfer.'), { stage: 'create' });
  }

  /** The server keeps to what was asked for first: that is taken back like any other that didn't arrive. */
  async function insteadOf(first: UnfinishedTransfer): Promise<TransferResult> {
    await noteUnfinishedTransfer(context, first);
    return saveTransfer(context, snapshot, input);
  }
}

/** By what the server tells of it. */
function madeBefore(transfer: object): UnfinishedTransfer {
  const { id, reference_number, source_location_id }: ServerRow = { ...transfer };
  const goods = postedGoodsOf(transfer);
  return {
    id: String(id),
    ref: filledText(reference_number) ?? undefined,
    next: 'ship',
    input: {
      fromPlaceId: filledText(source_location_id) ?? '',
      toPlaceId: goods?.placeId ?? '',
      lines: goods?.lines ?? [],
    },
  };
}

export const isSameTransfer = (a: TransferInput, b: TransferInput): boolean =>
  a.fromPlaceId === b.fromPlaceId && a.toPlaceId === b.toPlaceId && areSameGoods(a.lines, b.lines);

async function checkPlaces(
  storeId: string,
  input: TransferInput,
  ends: readonly StockloomPlace[],
): Promise<CommandFailure | null> {
  const problem = transferRouteError(input);
  if (problem) return refusal(problem);
  if (ends.length < 2) return refusal('Pick Floor, a warehouse, or Van Inventory.');
  const warehouses = ends.filter((place) => place.locationType === 'warehouse');
  if (warehouses.length === 0) return null;
  try {
    const listed = await getWarehouses({ storeId, suppressPermissionDenied: true });
    const areListed = warehouses.every((place) => listed.some(({ id }) => id === place.id));
    return areListed ? null : refusal('Warehouse is not assigned to this outlet.');
  } catch (error) {
    return refusal(messageOr(error, 'Could not verify warehouse access.'));
  }
}

export interface OutletTransferInput extends TransferInput {
  /** The outlet to which the destination belongs. */
  toStoreId: string;
  notes?: string;
  /** A save that comes again with its key makes no second transfer. */
  idempotencyKey: string;
}

/** Only makes the transfer: it is shipped and received by people, each in their time. */
export async function createOutletTransfer(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  input: OutletTransferInput,
): Promise<LiveCommandResult<{ ref?: string }>> {
  if (!canTransferStock(context.can, false)) return refusal(TRANSFER_DENIED_REASON);
  if (!(await isOnline())) return refusal(TRANSFER_OFFLINE_REASON);
  const request = planTransfer(context.storeId, snapshot, input);
  if ('reason' in request) return request;
  const { toStoreId, notes, idempotencyKey } = input;
  try {
    const made = await createTransfer({
      ...request,
      destination_store_id: toStoreId,
      notes: notes?.trim() || undefined,
      idempotency_key: idempotencyKey,
    });
    if (made.status === 'cancelled') return cancelledSince(made);
    return { ok: true, id: made.id, ref: made.reference_number || undefined };
  } catch (error) {
    const answer = isAlreadyDone(error) ? readRecord(error.payload?.answer) : null;
    if (answer?.status === 'cancelled') return cancelledSince(answer);
    const done = isAlreadyDone(error) && {
      isDone: true as const,
      posted: postedGoodsOf(error.payload?.answer) ?? undefined,
    };
    return refusal(messageOr(error, 'Could not create transfer.'), { stage: 'create', ...done });
  }
}

/** An earlier save made it, and a colleague has cancelled it before this one. The next save makes another. */
const cancelledSince = ({ reference_number }: { reference_number?: unknown }) =>
  refusal(`Transfer ${filledText(reference_number) ?? ''} was made and then cancelled. Save again to make a new one.`, {
    stage: 'create',
    isDone: true,
  });

function planTransfer(
  storeId: string,
  snapshot: StockloomSnapshot,
  input: TransferInput,
): NewTransfer | CommandFailure {
  const items = [];
  for (const line of input.lines) {
    const resolved = resolveLineQty(snapshot, line);
    if (!resolved.ok) return resolved;
    items.push({ product_id: resolved.productId, uom_id: resolved.uomId, quantity: resolved.qtyInUom });
  }
  if (items.length === 0) return refusal(NO_QTY_REASON);
  return {
    source_store_id: storeId,
    destination_store_id: storeId,
    source_location_id: input.fromPlaceId,
    destination_location_id: input.toPlaceId,
    items,
  };
}

const STEPS = {
  ship: { take: shipTransfer, failed: 'Transfer was created but not shipped.' },
  receive: { take: receiveTransfer, failed: 'Transfer shipped but was not received.' },
};

async function finish(context: LiveCommandDeps, transfer: UnfinishedTransfer): Promise<TransferResult> {
  const { id, ref, next } = transfer;
  await noteUnfinishedTransfer(context, transfer);
  try {
    await STEPS[next].take(id);
  } catch (error) {
    if (!isGone(error)) return refusal(messageOr(error, STEPS[next].failed), { id, stage: next });
    await noteUnfinishedTransfer(context, null);
    return refusal(messageOr(error, STEPS[next].failed), { id, stage: next, isDone: true });
  }
  if (next === 'ship') return finish(context, { ...transfer, next: 'receive' });
  await noteUnfinishedTransfer(context, null);
  return { ok: true, id, status: 'received', ref };
}

const codeOf = (error: unknown) => (error instanceof ApiError ? error.payload?.code : undefined);
const isGone = (error: unknown) => codeOf(error) === 'TRANSFER_CANCELLED' || codeOf(error) === 'not_found';

/** Cancels the transfer that failed, so that its goods are at the source again. Null when none is left in the way. */
export async function takeBackUnfinishedTransfer(context: LiveCommandDeps): Promise<CommandFailure | null> {
  const transfer = await readUnfinishedTransfer(context);
  if (!transfer) return null;
  const { id, ref = id, input } = transfer;
  let outcome: CommandFailure | null = null;
  try {
    await cancelTransfer(id);
  } catch (error) {
    if (codeOf(error) === 'TRANSFER_RECEIVED')
      outcome = refusal(`Transfer ${ref} did go through. Check the stock before you move more.`, {
        ...{ id, isDone: true },
        posted: { ...input, at: null, placeId: input.toPlaceId },
      });
    else if (!isGone(error)) return refusal(messageOr(error, `Could not cancel transfer ${ref}.`), { id });
  }
  await noteUnfinishedTransfer(context, null);
  return outcome;
}
