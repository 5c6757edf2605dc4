/*
 * Keeps each outlet's return notes as one JSON array in the key-value store. Saving resolves the
 * ids of products, units and the place through the workspace snapshot, refuses incomplete input
 * and puts the new note in front of the earlier ones. Each save rewrites the whole array from what
 * `listReturnNotes` gives, so the saves of one outlet have to take turns.
 */
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { nowIso } from '@/lib/dates/time';
import { countOfUnit, placeById, type StockloomSnapshot, uomById } from '@/lib/stock/workspace';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';
import { type LiveCommandResult, NO_PLACE_REASON, refusal } from './workspace/context';

// Notes of goods that came back or go back. They move no stock and no money, and stay on this device.

export type ReturnKind = 'customer' | 'supplier';

export interface ReturnInput {
  returnKind: ReturnKind;
  party: string;
  placeId: string;
  lines: readonly { productId: string; uomId: string; qty: number }[];
}

/** In the words of its day, so that it outlives the names of products and places. */
export interface ReturnNote {
  id: string;
  at: string;
  returnKind: string;
  party: string;
  placeName: string;
  actor: string;
  goods: string;
}

/**
 * Each of these must be a string for a stored note to count. A name added here hides the notes
 * saved without it, and the next save writes the list without them.
 */
const TEXTS = ['id', 'at', 'returnKind', 'party', 'placeName', 'actor', 'goods'];
const inTurn = createKeyedQueue();

const keyOf = (storeId: string) => `stock-return-notes:${storeId}`;
const isNote = (value: unknown): value is ReturnNote =>
  isRecord(value) && TEXTS.every((key) => typeof value[key] === 'string');

/** The newest first. */
export async function listReturnNotes(storeId: string): Promise<ReturnNote[]> {
  const kept: unknown = JSON.parse((await keyValueStore.getItem(keyOf(storeId))) ?? '[]');
  return Array.isArray(kept) ? kept.filter(isNote) : [];
}

export async function saveReturn(snapshot: StockloomSnapshot, input: ReturnInput): Promise<LiveCommandResult> {
  const { returnKind } = input;
  const party = input.party.trim();
  const place = placeById(snapshot.locations, input.placeId);
  // A line whose product or unit isn't in the snapshot yields nothing, so a return of such lines
  // alone is refused below like an empty one.
  const goods = input.lines.flatMap(({ productId, uomId, qty }) => {
    const product = snapshot.productsById.get(productId);
    const unit = product && uomById(product, uomId);
    return product && unit ? `${product.name}: ${countOfUnit(qty, unit.label)}` : [];
  });
  if (!party) return refusal(`Enter the ${returnKind}’s name.`);
  if (!place) return refusal(NO_PLACE_REASON);
  if (goods.length === 0) return refusal('Add at least one qty.');

  const note = {
    at: nowIso(),
    returnKind,
    party,
    placeName: place.name,
    actor: snapshot.actorName,
    goods: goods.join('\n'),
  };
  try {
    // Reading, numbering and writing share one turn. Two saves at once could otherwise read the
    // same list, take the same number and overwrite each other's note.
    return await inTurn<LiveCommandResult>(snapshot.storeId, async () => {
      const earlier = await listReturnNotes(snapshot.storeId);
      // The first note becomes RET-0001, the one after 41 others RET-0042; past 9999 the number
      // just grows longer.
      const id = `RET-${String(earlier.length + 1).padStart(4, '0')}`;
      await keyValueStore.setItem(keyOf(snapshot.storeId), JSON.stringify([{ id, ...note }, ...earlier]));
      return { ok: true, id };
    });
  } catch (error) {
    console.warn('[Stockloom] return note not saved', error);
    return refusal('Could not save the return on this device.');
  }
}
