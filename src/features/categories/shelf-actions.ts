/*
 * Moves and removes shelves in storage and reports failures as a toast, so callers needn't await
 * or catch.
 */
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { deleteCategory, type ShelfLabel, updateCategory } from '@/services/catalog/shelf-labels';

/** Shelves may share a number, so all are numbered by their place. */
export async function moveShelf(shelves: readonly ShelfLabel[], index: number, step: 1 | -1): Promise<void> {
  const ordered = [...shelves];
  // The inner splice takes the shelf out before the outer one puts it back: A, B, C with index 0
  // and step 1 becomes B, A, C.
  ordered.splice(index + step, 0, ...ordered.splice(index, 1));
  try {
    for (const [sortOrder, { id, sort_order }] of ordered.entries()) {
      // Shelves already at their number are skipped. The writes run one by one, and the first
      // failure ends the loop with the earlier ones kept.
      if (sort_order !== sortOrder) await updateCategory(id, changesSince({ sortOrder: sort_order }, { sortOrder }));
    }
  } catch (error) {
    showErrorToast(messageOr(error, 'The shelf could not be moved.'));
  }
}

export async function removeShelf({ id, name }: ShelfLabel): Promise<void> {
  if (!(await confirm(`Remove ${name}?`, 'Its products stay on sale.', { confirmText: 'Remove', destructive: true })))
    return;
  await deleteCategory(id).catch((error) => showErrorToast(messageOr(error, 'The shelf could not be removed.')));
}
