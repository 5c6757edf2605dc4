/*
 * Records the stock a product starts with at the Floor and the outlet's other places. Both entry
 * points check permission and connection first, then turn what was typed into lines in base units,
 * or into a refusal, which is told from lines by not being an array. The lines then take their
 * turn in a queue kept by outlet, where they are all checked against the snapshot and the local
 * database before the first is written. Floor lines and lines of other places go through different
 * writers, and one new id ties the result to the Floor movements.
 */
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { addBaseQuantities } from '@/lib/quantities/base';
import { QuantityEntryError } from '@/lib/quantities/entry';
import {
  isOpeningEligibleAtPlace,
  OPENING_OFFLINE_REASON,
  openingKey,
  placeById,
  requireUomEntry,
  type StockloomPlace,
  type StockloomSnapshot,
} from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';
import { groupBy } from '@/lib/values/group-by';
import {
  type CommandFailure,
  type LiveCommandDeps,
  type LiveCommandResult,
  NO_PLACE_REASON,
  NO_PRODUCT_REASON,
  refusal,
} from './context';
import { liveQtyAt } from './read-balances';
import { readStockRecords } from './read-ledger';
import { writeFloorAdjustment, writeWarehouseAdjustment } from './writes';

export interface OpeningInput {
  productId: string;
  /** Each quantity in its unit. */
  lines: readonly { placeId: string; uomId: string; qty: number | string }[];
}

/** In base units, by place id. */
export type BulkOpeningInput = readonly { productId: string; qtyByPlace: Readonly<Record<string, number>> }[];

/**
 * One product at one place, with `qty` already in base units.
 */
interface OpeningLine {
  productId: string;
  place: StockloomPlace;
  qty: number;
}

const REASON = 'Opening stock';
/**
 * Saves under way, by outlet and lines. An entry lasts until its save settles, so a later
 * identical save starts afresh.
 */
const beingSaved = new Map<string, Promise<LiveCommandResult>>();
/** One opening of an outlet writes at a time, so the next one finds its stock. */
const inTurn = createKeyedQueue();

export async function saveOpening(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  input: OpeningInput,
): Promise<LiveCommandResult> {
  const lines = (await refuseOpening(context)) ?? prepareOpeningLines(snapshot, input);
  if (!Array.isArray(lines)) return lines;
  // Only the same lines are the same save: of another place, or another quantity, nothing would be written.
  const key = JSON.stringify([context.storeId, lines]);
  // A second call with the same lines gets the promise of the first. Nothing is awaited between
  // the lookup and the `set` below, so two calls can't both miss, and `finally` runs its callback
  // only after the entry is in place.
  const saving =
    beingSaved.get(key) ?? applyOpeningLines(context, snapshot, lines).finally(() => beingSaved.delete(key));
  beingSaved.set(key, saving);
  return saving;
}

export async function saveBulkOpening(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  input: BulkOpeningInput,
): Promise<LiveCommandResult> {
  const lines = (await refuseOpening(context)) ?? prepareBulkLines(snapshot, input);
  return Array.isArray(lines) ? applyOpeningLines(context, snapshot, lines) : lines;
}

/**
 * Null means go ahead. The permission comes first, so a person without it gets that answer even
 * when offline.
 */
async function refuseOpening({ can }: LiveCommandDeps): Promise<CommandFailure | null> {
  if (!can('inventory', 'adjust')) return refusal('Cashiers cannot record opening stock.');
  return (await isOnline()) ? null : refusal(OPENING_OFFLINE_REASON);
}

/**
 * One unusable line refuses the whole input, so a caller never gets a part of what was typed.
 */
function prepareOpeningLines(snapshot: StockloomSnapshot, input: OpeningInput): OpeningLine[] | CommandFailure {
  const product = snapshot.productsById.get(input.productId);
  if (!product) return refusal(NO_PRODUCT_REASON);
  const lines: OpeningLine[] = [];
  for (const { placeId, uomId, qty } of input.lines) {
    const place = placeById(snapshot.openingPlaces, placeId);
    if (!place) return refusal(NO_PLACE_REASON);
    try {
      // An empty or zero quantity is skipped before its unit is looked at, though its place must
      // still be known.
      if (Number(qty) !== 0)
        lines.push({ productId: product.id, place, qty: requireUomEntry(product, uomId, qty).base });
    } catch (error) {
      // Only a mistake in what was typed becomes a refusal; anything else is thrown on to the
      // caller.
      if (error instanceof QuantityEntryError) return refusal(error.message);
      throw error;
    }
  }
  return lines.length > 0 ? onePerPlace(lines) : refusal('Enter qty on Floor or a warehouse.');
}

/** A place takes its opening once. Broken off between two packs, the rest could never be entered. */
function onePerPlace(lines: readonly OpeningLine[]): OpeningLine[] {
  // 2 packs of 12 and 5 single units for one place arrive as 24 and 5 and leave as one line of 29.
  return [...groupBy(lines, ({ place }) => place.id).values()].flatMap((ofPlace) =>
    ofPlace.slice(0, 1).map((line) => ({ ...line, qty: addBaseQuantities(ofPlace.map(({ qty }) => qty)) })),
  );
}

function prepareBulkLines(snapshot: StockloomSnapshot, input: BulkOpeningInput): OpeningLine[] | CommandFailure {
  const lines: OpeningLine[] = [];
  for (const { productId, qtyByPlace } of input) {
    if (!snapshot.productsById.has(productId)) return refusal(NO_PRODUCT_REASON);
    // Quantities below 1 are dropped before their place is looked up; 2.7 passes and is cut to 2
    // below.
    for (const [placeId, qty] of Object.entries(qtyByPlace).filter(([, typed]) => typed >= 1)) {
      const place = placeById(snapshot.openingPlaces, placeId);
      if (!place) return refusal(NO_PLACE_REASON);
      lines.push({ productId, place, qty: Math.floor(qty) });
    }
  }
  return lines.length > 0 ? lines : refusal('Enter qty for at least one product.');
}

/**
 * The checks run inside the queue, not before it, so they see what an earlier save of the same
 * outlet wrote.
 */
function applyOpeningLines(context: LiveCommandDeps, snapshot: StockloomSnapshot, lines: OpeningLine[]) {
  return inTurn<LiveCommandResult>(context.storeId, async () => {
    const records = snapshot.records ?? (await readStockRecords(context.storeId)).records;
    // This loop ends before any write begins, so a refused line leaves the others unwritten too.
    // The snapshot may be older than the database, hence the second look with `liveQtyAt`.
    for (const { productId, place } of lines) {
      const isEligible = isOpeningEligibleAtPlace(productId, place.id, snapshot.balances, records);
      if (!isEligible || (await liveQtyAt(context.storeId, productId, place)) > 0)
        return refusal(`${place.name} already has stock or a stock record for this product. Use Physical Count.`);
    }
    const id = newId();
    // Stops at the first failure and returns it with the id; lines written before it are not taken
    // back here.
    for (const line of lines) {
      const written = await writeOpeningLine(context, line, id);
      if (!written.ok) return { ...written, id };
    }
    return { ok: true, id };
  });
}

async function writeOpeningLine(
  context: LiveCommandDeps,
  { productId, place, qty }: OpeningLine,
  referenceId: string,
): Promise<{ ok: true } | CommandFailure> {
  // Vans take this way as well as warehouses. The key is made of place and product without the
  // quantity, so it is the same for each attempt at this opening.
  if (place.locationType !== 'floor') {
    const at = { product_id: productId, location_id: place.id };
    return writeWarehouseAdjustment(context, {
      ...at,
      adjustment_type: 'correction',
      quantity_change: qty,
      reason: REASON,
      idempotency_key: openingKey(place.id, productId),
    });
  }
  // The Floor writer reports failure by throwing, which is turned into the same kind of result
  // that the warehouse writer returns.
  try {
    const movement = { productId, locationId: place.id, delta: qty, adjustmentType: 'received', reason: REASON };
    await writeFloorAdjustment(context, { ...movement, referenceType: 'opening', referenceId });
    return { ok: true };
  } catch (error) {
    return refusal(messageOr(error, 'Could not save opening on Floor.'), { stage: 'floor' });
  }
}
