import type { LocalDb } from '@/db';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { dropUnsentPartsOf } from '@/services/catalog/product-service/refused-create';
import { noteDroppedChange } from '@/services/sync/server-refresh';

/** With a new product that is given up goes what the server has let wait for it. Part of that transaction. */
export async function dropPartsOfNewProduct(db: LocalDb, row: OutboxEntry, storeId: string | null): Promise<void> {
  if (row.entity_type !== 'products' || row.operation !== 'create') return;
  for (const part of await dropUnsentPartsOf(db, row.entity_id)) await noteDroppedChange(db, part, storeId);
}
