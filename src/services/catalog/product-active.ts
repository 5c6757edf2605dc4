import { withDbTransaction } from '@/db/db-queue';
import { localDataEvents } from '@/stores/local-data-events';

/** For a product that the server has switched on or off already; nothing is queued. */
export async function mirrorProductActive(productId: string, isActive: boolean): Promise<void> {
  const reason = isActive ? 'product:list-activate' : 'product:list-deactivate';
  await withDbTransaction(
    (db) => db.runAsync('UPDATE products SET is_active = ? WHERE id = ?', [Number(isActive), productId]),
    reason,
  );
  localDataEvents.emit({ source: 'local-write', reason, tables: ['products'] });
}
