/*
 * Keeps an outlet's shelf labels in product_categories on this device and queues each change for
 * the server. Creating, updating and deleting each put the row and its outbox item into one local
 * write. Deleting only marks a row, and the list leaves out what is deleted or inactive. The table
 * holds is_active as 0 or 1, while the queued payload has a boolean and carries the store's id as
 * tenant_id.
 */
import { type ReadDb, withLocalDb } from '@/db';
import type { ProductCategoryRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import type { Changes } from '@/lib/values/changes';
import { type LocalWrite, writeLocally } from '@/services/local-write';

/** One of an outlet's categories, which people know as the labels of its shelves. */
export type ShelfLabel = Omit<ProductCategoryRow, 'name' | 'is_demo'> & { name: string };

const tables = ['product_categories'];

/**
 * Labels with the same sort_order follow by name, with upper and lower case mixed. One that
 * updateCategory has made inactive is missing here, though it can still be updated by its id.
 */
export function getCategories(storeId: string): Promise<ShelfLabel[]> {
  return withLocalDb((db) =>
    db.getAllAsync<ShelfLabel>(
      `SELECT * FROM product_categories WHERE store_id = ? AND is_active = 1 AND deleted_at IS NULL
       ORDER BY sort_order, name COLLATE NOCASE`,
      [storeId],
    ),
  );
}

export function createCategory(input: {
  storeId: string;
  tenantId?: string | null;
  name: string;
  description?: string | null;
  sortOrder?: number;
}): Promise<ShelfLabel & { tenant_id: string | null }> {
  return writeLocally({ reason: 'shelf-label-created', tables }, async (write) => {
    const now = nowIso();
    // The keys serve as column names and the values are bound in the same order, so the eight keys
    // must match the eight placeholders below. A ninth key needs a ninth question mark.
    const label = {
      id: newId(),
      store_id: input.storeId,
      name: input.name,
      description: input.description ?? null,
      sort_order: input.sortOrder ?? 0,
      is_active: 1,
      created_at: now,
      updated_at: now,
    };
    await write.db.runAsync(
      `INSERT INTO product_categories (${Object.keys(label).join(', ')}) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      Object.values(label),
    );
    // These two columns aren't inserted; they are added so that the result is a whole label.
    const created = { ...label, version: null, deleted_at: null };
    await queueLabel(write, 'create', created);
    // The tenant given by the caller is only handed back. It is neither stored nor queued.
    return { ...created, tenant_id: input.tenantId ?? null };
  });
}

interface ShelfLabelFields {
  name: string;
  description: string | null;
  sortOrder: number;
  isActive: boolean;
}

/** Null when there is no such label. */
export function updateCategory(id: string, changes: Changes<ShelfLabelFields>): Promise<ShelfLabel | null> {
  return writeLocally({ reason: 'shelf-label-updated', tables }, async (write) => {
    const stored = await readLabel(write.db, id);
    if (!stored) return null;
    const { name, description, sortOrder, isActive } = changes;
    // Only undefined means untouched: a null description clears it, and a sort order of 0 or a
    // false isActive is a change like others.
    const columns = {
      ...(name !== undefined && { name }),
      ...(description !== undefined && { description }),
      ...(sortOrder !== undefined && { sort_order: sortOrder }),
      ...(isActive !== undefined && { is_active: Number(isActive) }),
    };
    // With nothing to change, the version isn't raised and nothing is queued.
    if (Object.keys(columns).length === 0) return stored;
    const label = { ...stored, ...columns, updated_at: nowIso() };
    // All four fields are set each time, the untouched ones to their stored values, so one fixed
    // statement does for every mix of changes.
    await write.db.runAsync(
      `UPDATE product_categories SET name = ?, description = ?, sort_order = ?, is_active = ?, updated_at = ?,
         version = COALESCE(version, 0) + 1 WHERE id = ?`,
      [label.name, label.description, label.sort_order, label.is_active, label.updated_at, id],
    );
    // Changing only sortOrder to 3 sends the whole label with changed_fields of just sort_order,
    // which tells that one from the values merely sent along.
    await queueLabel(write, 'update', label, Object.keys(columns));
    return label;
  });
}

/** The row stays, and its products keep pointing to it. */
export function deleteCategory(id: string): Promise<boolean> {
  return writeLocally({ reason: 'shelf-label-removed', tables }, async ({ db, enqueue }) => {
    const stored = await readLabel(db, id);
    if (!stored) return false;
    const now = nowIso();
    await db.runAsync('UPDATE product_categories SET is_active = 0, deleted_at = ?1, updated_at = ?1 WHERE id = ?2', [
      now,
      id,
    ]);
    // Goes out as an update, since the row stays. It carries only what the deletion sets, and no
    // name or order.
    const payload = { id, tenant_id: stored.store_id, is_active: false, deleted_at: now, updated_at: now };
    await enqueue({ entityType: 'product_categories', entityId: id, operation: 'update', payload });
    return true;
  });
}

export const categoryService = {
  create: createCategory,
  update: updateCategory,
  delete: deleteCategory,
  getAll: getCategories,
};

/**
 * Finds inactive and deleted labels too, unlike getCategories.
 */
function readLabel(db: ReadDb, id: string): Promise<ShelfLabel | null> {
  return db.getFirstAsync<ShelfLabel>('SELECT * FROM product_categories WHERE id = ?', [id]);
}

/** The rest of an update may have been changed by a colleague, of which this device has yet to hear. */
function queueLabel(
  { enqueue }: LocalWrite,
  operation: 'create' | 'update',
  label: ShelfLabel,
  changed_fields?: string[],
): Promise<string> {
  // Picked one by one, so that version and deleted_at stay out of the payload.
  const { id, store_id, name, description, sort_order, is_active, created_at, updated_at } = label;
  const payload = {
    id,
    tenant_id: store_id,
    name,
    description,
    sort_order,
    is_active: is_active === 1,
    created_at,
    updated_at,
    ...(changed_fields && { changed_fields }),
  };
  return enqueue({ entityType: 'product_categories', entityId: id, operation, payload });
}
