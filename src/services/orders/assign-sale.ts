import { nowIso } from '@/lib/dates/time';
import { writeLocally } from '@/services/local-write';
import { readOrderRecords, saveOrderRecords } from './stages/records';
import { writeStage } from './stages/write-stage';

/**
 * Gives an order to a member of staff. Who sold it stays its cashier: the money is in their drawer, and undoing it is their
 * right.
 */
export function assignTransaction(saleId: string, assigneeId: string): Promise<void> {
  const change = { reason: 'sale-assigned', tables: ['transactions', 'sales'], label: `assignTransaction:${saleId}` };
  return writeLocally(change, async (write) => {
    for (const table of ['transactions', 'sales'])
      await write.db.runAsync(`UPDATE ${table} SET cashier_id = ? WHERE id = ? AND COALESCE(cashier_id, '') = ''`, [
        assigneeId,
        saleId,
      ]);
    const stored = await readOrderRecords(write.db, saleId);
    const metadata = { ...stored.metadata, assignedTo: assigneeId, assignedAt: nowIso() };
    await saveOrderRecords(write, stored, { order: {}, sale: {}, metadata }, { queue: 'all', actorId: assigneeId });
    // An order that somebody has been given is no longer new.
    const { storeId } = stored;
    const guard = { kind: 'advance_only' } as const;
    await writeStage(write, { saleId, storeId, stage: 'processing', guard, push: { kind: 'outbox' } });
  });
}
