import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { listCommercialSales, loadTillHistoryBounds } from './commercial-sales';

useTestDb();

it('reads each sale once, and a deleted one from neither of its records', async () => {
  const db = await getLocalDb();
  await db.execAsync(`
    INSERT INTO sales (id, store_id, total_cents, placed_at, source, deleted_at) VALUES
      ('return', 'shop', -1500, '2026-03-05T10:00:00.000Z', 'not json', NULL), ('gone', 'shop', 900, '2026-03-05T11:00:00.000Z', NULL, 'x');
    INSERT INTO transactions (id, store_id, subtotal_cents, tax_cents, total_cents, created_at) VALUES
      ('return', 'shop', 0, 0, -1500, '2026-03-05T10:00:00.000Z'), ('gone', 'shop', 900, 0, 900, '2026-03-05T11:00:00.000Z'),
      ('legacy', 'shop', 1000, 150, 1100, '2026-03-05T12:00:00.000Z')`);
  expect(
    await listCommercialSales({ storeId: 'shop', startBusinessDate: '2026-03-05', endBusinessDate: '2026-03-05' }),
  ).toMatchObject([
    { id: 'legacy', totalCents: 1100, discountCents: 50 },
    { id: 'return', totalCents: -1500, isReturn: true, returnCents: 1500 },
  ]);
  expect(await loadTillHistoryBounds('shop', 'Africa/Accra', new Date('2026-04-01'))).toEqual({
    start: '2026-03-05',
    end: '2026-04-01',
  });
});
