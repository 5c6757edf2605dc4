import { returnedSaleOf } from '../books/money/sales';
import type { Json, Row } from '../data/rows';
import type { Store } from '../data/store';
import { keyOf } from '../data/tables';
import { asInput } from '../http/input';
import { type Apply, type Books, type Entity, type Operation, Refused } from './operation';
import { waitFor } from './rules';

/** Records that several people edit. Whatever else a till sends has happened, and stands beside what others did. */
const EDITED = [
  'customers',
  'products',
  'product_categories',
  'product_uom_stacks',
  'product_price_tiers',
  'store_products',
  'store_product_sell_options',
  'store_settings',
];

/** They name the record, or say how the others are meant. */
const NOT_EDITED = ['id', 'store_id', 'product_id', 'uom_id', 'price_book_id', 'changed_fields', 'keep_tier_ids'];

/** What a returned edit has set, and when the server had first taken it. */
type Notes = { [field: string]: { at: string; value: Json } | undefined };

/**
 * Carries out a change that had been taken before, and was lost when the server came back from a copy. Tills return theirs
 * in any order: of two edits of one field the later one stays, and so does what was set since the server is back.
 */
export function applyReturned(entity: Entity, sent: Operation, takenAt: unknown, books: Books): ReturnType<Apply> {
  const { store, write } = books;
  const { entityType, entityId, outlet } = sent;
  // What a payment says of its customer is nobody's edit, and must not stand as a later one.
  const isEdit = EDITED.includes(entityType) && sent.kind !== 'delete' && !sent.isBalanceOnly;
  const key = isEdit ? keyOf(entityType, { store_id: outlet.id, ...sent.payload, id: entityId }) : '';
  const atReturn = typeof takenAt === 'string' ? store.rowAfterLoss(entityType, key, takenAt) : undefined;
  if (typeof takenAt !== 'string' || !atReturn) return entity.apply(sent, books);

  // It was no conflict then, and the rows have the versions of the copy.
  const { version: _known, ...payload } = sent.payload;
  const operation = { ...sent, payload };
  if (!isEdit) return applyTaken(entity, operation, takenAt, books);
  if (entityType === 'product_price_tiers' && hasNewerTiers(operation, store)) return undefined;
  const row: Row | undefined = store.get(entityType, key);
  // Whoever made the product has yet to return it.
  if (!row && entityType === 'products' && sent.kind === 'update') throw waitFor(entityType, entityId);

  const id = `${entityType}/${key}`;
  const notes = { ...asInput(store.get('returned_edits', id)?.notes) } as Notes;
  // What is made anew was lost whole, and who has edited it since knew it.
  const left = sent.kind === 'create' ? undefined : atReturn.row;
  const isLatest = (field: string) => {
    const note = notes[field];
    if (!row || NOT_EDITED.includes(field)) return true;
    return note ? note.at <= takenAt && isSame(row[field], note.value) : isSame(row[field], left?.[field]);
  };
  const latest = Object.fromEntries(Object.entries(payload).filter(([field]) => isLatest(field)));
  const result = entity.apply({ ...operation, payload: latest, kind: row ? 'update' : sent.kind }, books);

  const saved: Row | undefined = store.get(entityType, key);
  const named = payload.changed_fields;
  for (const field of Object.keys(latest).filter((name) => !Array.isArray(named) || named.includes(name)))
    notes[field] = { at: takenAt, value: saved?.[field] ?? null };
  write.put('returned_edits', { id, notes });
  return result;
}

/** The sale whose goods came back may be another till's, which has yet to return it. */
function applyTaken(entity: Entity, operation: Operation, takenAt: string, books: Books): ReturnType<Apply> {
  try {
    const result = entity.apply(operation, books);
    const { id } = asInput(operation.payload.transaction);
    // Its tax invoice has the time that the customer's slip says.
    if (operation.entityType === 'transactions' && operation.kind === 'create' && typeof id === 'string')
      books.write.derive('transactions', { id, taken_at: takenAt });
    return result;
  } catch (error) {
    if (!(error instanceof Refused) || error.code !== 'SALE_NOT_FOUND') throw error;
    throw waitFor('sales', returnedSaleOf(asInput(operation.payload.transaction)));
  }
}

const isSame = (a: Json | undefined, b: Json | undefined) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

/** The volume prices of a product are saved as a whole. */
const hasNewerTiers = ({ payload }: Operation, store: Store): boolean =>
  store
    .ofProduct('product_price_tiers', String(payload.product_id))
    .some(
      (tier) =>
        ['store_id', 'price_book_id'].every((of) => isSame(tier[of], payload[of])) &&
        String(tier.updated_at) > String(payload.updated_at),
    );
