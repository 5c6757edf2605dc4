/*
 * Checks how an outlet's stock is worked out in a local test database: the changes still unsent in
 * `sync_queue`, the totals and place balances rebuilt from `inventory_adjustments`, the authority
 * that picks between those two figures, and the mark for an owed reload. Each test starts from a
 * fresh database holding one outlet with two products, a floor and a warehouse, then adds rows
 * through the helpers and reads figures back. The expected numbers build on rows seeded in hooks,
 * so changing one seed shifts the results of several tests.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { SqlValue } from '../driver/types';
import { getLocalDb, type LocalDb } from '../index';
import { useTestDb } from '../testing';
import {
  applyIncomingStockAuthority,
  CANONICAL_FLOOR_STOCK_EXPR,
  clearStockReloadOwed,
  countLedgerInventoryMismatch,
  floorStockJoinsSql,
  hasStockOutboxStillSending,
  markStockReloadOwed,
  noteResentSaleStockReload,
  outletFloorStockBinds,
  readPendingStock,
  readPendingStockDeltas,
  readStockAuthority,
  readStockReloadOwed,
  reconcileAllFloorInventoryFromLedger,
  reconcileFloorInventoryFromLedger,
  reconcileLocationBalancesFromLedger,
  sumOpenFloorStockDelta,
  sumPendingStockDelta,
  writeStockAuthority,
} from './index';

/**
 * Must stay equal to the 'st' written out in the SQL seeds and entity ids below.
 */
const STORE = 'st';
describe('stock of an outlet', () => {
  // Stands ahead of the seeding hook, which needs the fresh database file to be in place.
  useTestDb();
  let db: LocalDb;
  // Shared by `queue` and `movement` and not set back between tests, so the ids they make don't
  // repeat.
  let ids = 0;

  beforeEach(async () => {
    db = await getLocalDb();
    await db.execAsync(`
    INSERT INTO products (id, store_id) VALUES ('rice', 'st'), ('soap', 'st');
    INSERT INTO inventory_locations (id, store_id, code) VALUES ('floor-1', 'st', 'floor'), ('wh', 'st', 'main');
  `);
  });

  // The part of `entityId` before the colon is the outlet. A string payload is stored as it is,
  // which lets a test queue text that isn't JSON; other values are serialized first.
  async function queue(entityType: string, entityId: string, payload: unknown, row: Record<string, SqlValue> = {}) {
    const { sync_status = 'pending', retry_policy_reason = null } = row;
    ids += 1;
    await db.runAsync(
      `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, retry_policy_reason)
     VALUES (?, ?, ?, 'create', ?, ?, ?)`,
      [
        `q${ids}`,
        entityType,
        entityId,
        typeof payload === 'string' ? payload : JSON.stringify(payload),
        sync_status,
        retry_policy_reason,
      ],
    );
  }

  // `after` is the quantity that stood after the movement, not the change. It takes any SQL value,
  // so that a test can store one that is no number.
  async function movement(after: SqlValue, at: string, row: Record<string, SqlValue> = {}) {
    const { product_id = 'rice', location_id = null, applies_balance = null } = row;
    ids += 1;
    await db.runAsync(
      `INSERT INTO inventory_adjustments (id, product_id, store_id, location_id, quantity_after, applies_balance, created_at)
     VALUES (?, ?, 'st', ?, ?, ?, ?)`,
      [`a${ids}`, product_id, location_id, after, applies_balance, at],
    );
  }

  // Replaces an existing row, so a test can set the total twice with different times, the second
  // time even an older one.
  const setTotal = (quantity: number, at: string) =>
    db.runAsync(
      "INSERT OR REPLACE INTO inventory (product_id, store_id, quantity, updated_at) VALUES ('rice', 'st', ?, ?)",
      [quantity, at],
    );

  const total = async () =>
    (await db.getFirstAsync<{ quantity: number }>("SELECT quantity FROM inventory WHERE product_id = 'rice'"))
      ?.quantity;

  describe('pending stock deltas', () => {
    beforeEach(async () => {
      await queue('inventory', 'st:rice', { quantity_change: 4 });
      await queue('inventory', 'st:rice', { type: 'inventory_adjustment', delta: -1, location_id: 'floor-1' });
      // A count adds nothing to the sum, otherwise the 100 would show in the floor's delta.
      await queue('inventory', 'st:rice', { type: 'count', quantity_change: 100 });
      // An unreadable payload must be passed over without spoiling the sum of the other rows.
      await queue('inventory', 'st:rice', 'not json');
      // A push that failed for good is no longer pending, so its 50 stays out.
      await queue(
        'inventory',
        'st:rice',
        { quantity_change: 50 },
        { sync_status: 'failed', retry_policy_reason: 'non_retriable' },
      );
      // Belongs to another outlet by its entity id, though the product is the same.
      await queue('inventory', 'st2:rice', { quantity_change: 70 });
      // One queue row with four movements, judged one by one: -2 is for the floor, -30 names
      // another outlet, -5 is for the warehouse, and -9 is for another product. The last two name
      // no outlet and count for the sale's own.
      await queue('transactions', 'st:sale', {
        adjustments: [
          { adjustment_id: 'x', store_id: 'st', product_id: 'rice', quantity_change: -2 },
          { adjustment_id: 'y', store_id: 'st2', product_id: 'rice', quantity_change: -30 },
          { adjustment_id: 'z', product_id: 'rice', location_id: 'wh', quantity_change: -5 },
          { adjustment_id: 'w', product_id: 'soap', quantity_change: -9 },
        ],
      });
    });

    // The floor gets 4 - 1 - 2 = 1 from three changes: the plain one, the one on 'floor-1' and the
    // sale's. `rows` counts movements rather than queue rows, and the warehouse has just the
    // sale's -5.
    it.each([
      ['the floor counts changes without a place and on the floor place', null, { rows: 3, delta: 1 }],
      ['the floor place is the floor', 'floor-1', { rows: 3, delta: 1 }],
      ['a warehouse counts its own', 'wh', { rows: 1, delta: -5 }],
    ])('%s', async (_what, locationId, expected) => {
      const target = { productId: 'rice', locationId };
      expect(await sumPendingStockDelta(db, { storeId: STORE, ...target })).toEqual(expected);
      // The reader made from one load of the outlet has to agree with the sum asked for singly.
      expect((await readPendingStock(db, STORE))(target)).toEqual(expected);
    });

    it('sums the floor of an outlet, for the products asked for', async () => {
      // Rice gives 1 and soap -9, together -8; the warehouse's -5 isn't floor stock. Limited to
      // soap, -9 is left.
      expect(await sumOpenFloorStockDelta(db, STORE)).toBe(-8);
      expect(await sumOpenFloorStockDelta(db, STORE, async () => new Set(['soap']))).toBe(-9);
      expect(await readPendingStockDeltas(db, STORE, 'soap')).toEqual([
        { productId: 'soap', locationId: null, delta: -9 },
      ]);
    });

    it('knows only the floor without a place when the outlet has no floor place', async () => {
      // The -1 on 'floor-1' no longer belongs to the floor, which leaves 4 - 2 = 2 from two
      // changes.
      await db.runAsync("DELETE FROM inventory_locations WHERE code = 'floor'");
      expect(await sumPendingStockDelta(db, { storeId: STORE, productId: 'rice' })).toEqual({ rows: 2, delta: 2 });
    });

    it('a movement whose copy came back from the server counts no more, though its push was never answered', async () => {
      // Only a copy with `applies_balance` 0 ends the counting: 'x' drops out, leaving 4 - 1 = 3,
      // while 'w' with 1 is still pending for soap.
      await db.runAsync("INSERT INTO inventory_adjustments (id, applies_balance) VALUES ('x', 0), ('w', 1)");
      expect(await sumPendingStockDelta(db, { storeId: STORE, productId: 'rice' })).toEqual({ rows: 2, delta: 3 });
      expect(await readPendingStockDeltas(db, STORE, 'soap')).toHaveLength(1);
    });

    it('the goods of an order that was cancelled here are on the shelf', async () => {
      const adjustments = [{ adjustment_id: 'c', store_id: 'st', product_id: 'rice', quantity_change: 6 }];
      // The entity id names no outlet here, so it has to come from the adjustment. The 6 lifts the
      // floor from 1 to 7, and neither 'st2' nor 'st3' is touched by it.
      await queue('order_cancellations', 'sale', { sale_id: 'sale', adjustments });
      expect(await sumPendingStockDelta(db, { storeId: STORE, productId: 'rice' })).toEqual({ rows: 4, delta: 7 });
      expect(await sumPendingStockDelta(db, { storeId: 'st2', productId: 'rice' })).toEqual({ rows: 1, delta: 70 });
      expect(await hasStockOutboxStillSending(db, 'st3')).toBe(false);
    });

    it('a sale without stock changes is no stock work', async () => {
      await db.runAsync('DELETE FROM sync_queue');
      await queue('transactions', 'st:sale', { transaction: { id: 'sale' } });
      expect(await hasStockOutboxStillSending(db, STORE)).toBe(false);
      // A row in the middle of its push still counts as sending, even with an empty payload.
      await queue('inventory', 'st:rice', {}, { sync_status: 'processing' });
      expect(await hasStockOutboxStillSending(db, STORE)).toBe(true);
    });
  });

  describe('floor totals from the ledger', () => {
    it('takes the newest row, to the millisecond and across both spellings of a time', async () => {
      // The .900 row is written before the .100 row, so comparing by whole seconds and then by
      // order of writing would wrongly give 8. The row of the next day has `applies_balance` 0 and
      // is ignored, although it is the newest.
      await movement(3, '2026-03-01T10:00:00.900Z');
      await movement(8, '2026-03-01T10:00:00.100Z');
      await movement(5, '2026-03-01 09:59:59');
      await movement(99, '2026-03-02T00:00:00.000Z', { applies_balance: 0 });
      expect(await reconcileAllFloorInventoryFromLedger(db, STORE)).toEqual({ scanned: 1, healed: 1 });
      expect(await total()).toBe(3);
      expect(await db.getFirstAsync("SELECT stock_quantity, updated_at FROM products WHERE id = 'rice'")).toEqual({
        stock_quantity: 3,
        updated_at: '2026-03-01T10:00:00.900Z',
      });
      // Without an outlet all are scanned; the total already matches, so nothing is healed a
      // second time.
      expect(await reconcileAllFloorInventoryFromLedger(db)).toEqual({ scanned: 1, healed: 0 });
    });

    it('of two rows at the same instant the later written one holds', async () => {
      await movement(3, '2026-03-01T10:00:00.000Z');
      await movement(2, '2026-03-01T10:00:00.000Z');
      await reconcileFloorInventoryFromLedger(db, 'rice', STORE);
      expect(await total()).toBe(2);
    });

    // Other tills' sales reach this one as a new total, without ledger rows.
    it('leaves a total alone that is newer than the ledger', async () => {
      await movement(60, '2026-03-01T10:00:00.000Z');
      // An hour newer than the ledger's 60, so the 50 stands and isn't counted as a mismatch
      // either.
      await setTotal(50, '2026-03-01T11:00:00.000Z');
      expect(await reconcileFloorInventoryFromLedger(db, 'rice', STORE)).toBe(false);
      expect(await countLedgerInventoryMismatch(db, STORE)).toBe(0);
      // The same 50 dated before the ledger row is out of date, and the difference now counts.
      await setTotal(50, '2026-03-01T09:00:00.000Z');
      expect(await countLedgerInventoryMismatch(db, STORE)).toBe(1);
    });

    // The queued count adds nothing to the pending sum, yet it is enough to hold the healing back.
    // The '?' row is dated after the 7, so the older readable quantity must not be used in its
    // place.
    it.each([
      ['stock changes of the product are unsent', () => queue('inventory', 'st:rice', { type: 'count' })],
      ['the outlet counts by balances', () => writeStockAuthority(db, STORE, 'balances_v1')],
      ['the newest ledger quantity is no number', () => movement('?', '2026-03-02T00:00:00.000Z')],
    ])('writes nothing while %s', async (_what, arrange) => {
      // Newer than the total of 4, so without the arranged reason the healing would write 7.
      await movement(7, '2026-03-01T10:00:00.000Z');
      await setTotal(4, '2026-02-01T00:00:00.000Z');
      await arrange();
      expect(await reconcileFloorInventoryFromLedger(db, 'rice', STORE)).toBe(false);
      expect(await total()).toBe(4);
    });
  });

  describe('place balances from the ledger', () => {
    it('heals them under every authority, but never a newer balance', async () => {
      await writeStockAuthority(db, STORE, 'balances_v1');
      // Three places are scanned and one is healed: the warehouse had no balance and gets 7. The
      // floor keeps 6, as its balance is one millisecond newer than the movement of 9. Soap's 0
      // equals a missing balance, so no row is made for it.
      await movement(7, '2026-03-01T10:00:00.000Z', { location_id: 'wh' });
      await movement(9, '2026-03-01T10:00:00.000Z', { location_id: 'floor-1' });
      await movement(0, '2026-03-01T10:00:00.000Z', { location_id: 'wh', product_id: 'soap' });
      await db.runAsync(
        `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, updated_at)
       VALUES ('rice', 'st', 'floor-1', 6, '2026-03-01T10:00:00.001Z')`,
      );
      expect(await reconcileLocationBalancesFromLedger(db, STORE)).toEqual({ scanned: 3, healed: 1 });
      expect(
        await db.getAllAsync('SELECT location_id, quantity_base FROM inventory_balances ORDER BY location_id'),
      ).toEqual([
        { location_id: 'floor-1', quantity_base: 6 },
        { location_id: 'wh', quantity_base: 7 },
      ]);
    });
  });

  describe('stock authority', () => {
    it('decides which figure is the floor stock', async () => {
      // The total says 4 and the floor balance 6, so the result shows which of them was read. Soap
      // has neither and must come out as 0, not null.
      await setTotal(4, '2026-03-01T10:00:00.000Z');
      await db.runAsync(
        "INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base) VALUES ('rice', 'st', 'floor-1', 6)",
      );
      const floorStock = () =>
        db.getAllAsync(
          `SELECT p.id, ${CANONICAL_FLOOR_STOCK_EXPR} AS stock FROM products p ${floorStockJoinsSql('?')} ORDER BY p.id`,
          outletFloorStockBinds(STORE),
        );
      expect(await floorStock()).toEqual([
        { id: 'rice', stock: 4 },
        { id: 'soap', stock: 0 },
      ]);
      // Nothing but the authority changes, and the same query turns from the total to the balance.
      await writeStockAuthority(db, STORE, 'balances_v1');
      expect(await floorStock()).toEqual([
        { id: 'rice', stock: 6 },
        { id: 'soap', stock: 0 },
      ]);
    });

    it('stays when the server says nothing known, and survives a settings table without the column', async () => {
      expect(await applyIncomingStockAuthority(db, STORE, 'balances_v1')).toBe('balances_v1');
      expect(await applyIncomingStockAuthority(db, STORE, undefined)).toBe('balances_v1');
      // With the column gone, the answer has to come from another place than the settings table.
      await db.execAsync('ALTER TABLE store_settings DROP COLUMN stock_authority');
      expect(await readStockAuthority(db, STORE)).toBe('balances_v1');
    });
  });

  describe('an owed stock reload', () => {
    // The outlet is looked for in the first adjustment, then in the sale, then in the row id,
    // where 'st:sale' gives 'st'. The last column is the outlet that must be marked, or null when
    // none may be.
    it.each([
      ['a repeated sale with stock changes', { adjustments: [{ store_id: 'st9' }] }, true, 'st9'],
      ['its outlet may stand in the sale', { adjustments: [{}], transaction: { store_id: 'st8' } }, true, 'st8'],
      ['or only in the row id', { adjustments: [{}] }, true, 'st'],
      ['a repeated sale without stock changes', { adjustments: [] }, true, null],
      ['a new sale', { adjustments: [{}] }, false, null],
    ])('%s', async (_what, payload, idempotent_hit, owing) => {
      const row = { entity_type: 'transactions', entity_id: 'st:sale', payload: JSON.stringify(payload) };
      expect(await noteResentSaleStockReload(db, row, { idempotent_hit })).toBe(owing !== null);
      // Where nothing is owed, the outlet of the row id is checked, since that is the one a wrong
      // mark would fall on.
      expect(Boolean(await readStockReloadOwed(db, owing ?? STORE))).toBe(owing !== null);
    });

    it('survives the end of a reload that began before it', async () => {
      await markStockReloadOwed(db, STORE);
      // The stamp as a reload would read it at its start. The second mark overwrites it with a new
      // one, so clearing by the old stamp deletes nothing; clearing by the current stamp does.
      const stamp = await readStockReloadOwed(db, STORE);
      await markStockReloadOwed(db, STORE);
      await clearStockReloadOwed(db, STORE, stamp ?? '');
      expect(await readStockReloadOwed(db, STORE)).not.toBeNull();
      await clearStockReloadOwed(db, STORE, (await readStockReloadOwed(db, STORE)) ?? '');
      expect(await readStockReloadOwed(db, STORE)).toBeNull();
    });
  });
});
