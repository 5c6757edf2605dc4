import { ApiError, isAlreadyDone } from '@/lib/api/api-error';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { dollarsToCents } from '@/lib/money';
import { isOnline } from '@/lib/network';
import { NO_SUPPLIER_REASON, type ReceiveFlatLine } from '@/lib/stock/receive';
import {
  areSameGoods,
  type FlatLine,
  NO_PLACE_REASON,
  NO_QTY_REASON,
  type PostedGoods,
  placeById,
  postedGoodsOf,
  type StockloomSnapshot,
} from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { type AskIfCounted, createConsignment, type NewConsignment, receiveConsignment } from '../stock-documents';
import { type Can, type CommandFailure, type LiveCommandDeps, type LiveCommandResult, refusal } from './context';
import { resolveLineQty } from './resolve-line';

export const RECEIVE_DENIED_REASON = 'You cannot receive stock.';
export const RECEIVE_OFFLINE_REASON = 'Connect to receive stock.';

const DONE_BEFORE_REASON = 'An earlier save went through. Look at what it posted before you save more.';

export const canReceiveStock = (can: Can): boolean => can('warehouse', 'update');

export interface ReceiveInput {
  referenceNumber?: string;
  /** Its date on this device's calendar is the delivery date. */
  receivedAt?: string;
  /** A save that comes again with its key stocks nothing twice. */
  idempotencyKey?: string;
  /** What the first save with this key asked for: a server may repeat its answer to that, and not say what it posted. */
  firstSent?: readonly FlatLine[];
  /** Without it all goods are added, also those that a count may have found before they were entered. */
  askIfCounted?: AskIfCounted;
  lines: readonly ReceiveFlatLine[];
}

/**
 * Posts one consignment for each supplier and place, and gives the id of the first. Where an earlier save with the key had
 * been posted, with other goods than now, that is told, and nothing is posted on top.
 */
export async function saveReceive(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  input: ReceiveInput,
): Promise<LiveCommandResult> {
  if (!canReceiveStock(context.can)) return refusal(RECEIVE_DENIED_REASON);
  if (!(await isOnline())) return refusal(RECEIVE_OFFLINE_REASON);
  const consignments = planConsignments(context.storeId, snapshot, input);
  if (!Array.isArray(consignments)) return consignments;

  const done: Posting[] = [];
  for (const consignment of consignments) {
    const posting = await postConsignment(consignment, input);
    if ('reason' in posting) return { ...posting, id: posting.id ?? done[0]?.id };
    done.push(posting);
  }
  const [first] = done;
  if (!first) return refusal(NO_QTY_REASON);
  const earlier = done.find(({ isOther }) => isOther);
  if (!earlier) return { ok: true, id: first.id };
  const posted = { ...earlier.posted, lines: done.flatMap(({ posted }) => posted.lines) };
  return refusal(DONE_BEFORE_REASON, { id: first.id, stage: 'create', isDone: true, posted });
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

interface Posting {
  id: string;
  posted: PostedGoods;
  /** An earlier save with the key had been posted, and asked for something else. */
  isOther: boolean;
}

async function postConsignment(
  request: NewConsignment,
  { firstSent, askIfCounted }: Pick<ReceiveInput, 'firstSent' | 'askIfCounted'>,
): Promise<Posting | CommandFailure> {
  const wanted = {
    at: null,
    placeId: request.destination_location_id,
    lines: request.items.map((item) => ({
      productId: item.product_id,
      uomId: item.uom_id,
      qty: item.quantity_ordered,
    })),
  };
  let id: string | undefined;
  try {
    const made = await createConsignment(request);
    id = made.id;
    const received = await receiveConsignment(id, request.store_id, askIfCounted);
    const posted =
      postedGoodsOf(received) ?? postedGoodsOf(made) ?? (firstSent ? { ...wanted, lines: firstSent } : wanted);
    return { id, posted, isOther: !areSameGoods(posted.lines, wanted.lines) };
  } catch (error) {
    const answer = isAlreadyDone(error) ? error.payload?.answer : null;
    const before = postedGoodsOf(answer);
    if (before && isRecord(answer)) return { id: String(answer.id), posted: before, isOther: true };
    const isDone = isAlreadyDone(error) && { isDone: true as const };
    if (!id) return refusal(messageOr(error, 'Could not create receive.'), { stage: 'create', ...isDone });
    // Without an answer it may have been posted all the same.
    const isRefused = error instanceof ApiError && error.statusCode !== undefined && error.statusCode < 500;
    const why = messageOr(error, '');
    const reason = isRefused || !why ? `Receive was created but not posted. ${why}`.trim() : why;
    return refusal(reason, { id, stage: 'receive' });
  }
}
