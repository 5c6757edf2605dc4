/**
 * What a sales rep's home costs as the outlet's history grows, for somebody with years of visits and for somebody new.
 * Run: npx tsx bench/field-home.ts
 */
import type { LocalDb } from '@/db';
import { buildFieldHome } from '@/services/field/home';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

const [OLD_HAND, NEWCOMER] = ['old-hand', 'newcomer'];

/** Every twentieth sale was made on a visit of the one rep; the others at the till. */
const addVisits = (db: LocalDb) =>
  db.execAsync(`
    UPDATE sales SET cashier_id = 'cashier';
    INSERT OR IGNORE INTO agent_visits (id, store_id, agent_user_id, customer_id, status, started_at, ended_at)
      SELECT id, store_id, '${OLD_HAND}', customer_id, 'ended', placed_at, placed_at FROM sales WHERE rowid % 20 = 0;
    UPDATE sales SET visit_id = id, cashier_id = '${OLD_HAND}' WHERE rowid % 20 = 0`);

/** Both have a route of twenty stops today, and a book of a thousand shops. */
const addRoutes = (db: LocalDb) =>
  db.execAsync(`
    INSERT INTO agent_routes (id, store_id, agent_user_id, route_date)
      SELECT value, '${OUTLET_ID}', value, date('now', 'localtime') FROM json_each('["${OLD_HAND}"]');
    INSERT INTO agent_route_stops (id, route_id, customer_id, sequence)
      SELECT id, '${OLD_HAND}', id, rowid FROM customers LIMIT 20;
    UPDATE customers SET primary_owner_id = IIF(rowid % 20 = 0, '${OLD_HAND}', '${NEWCOMER}') WHERE rowid % 10 = 0;
    INSERT INTO outlet_product_sales_targets (id, store_id, product_id, metric_type, target_value, sort_order)
      SELECT id, '${OUTLET_ID}', id, 'units', 100, 1 FROM products LIMIT 3`);

const openHome = (agentUserId: string) => bestMs(12, () => buildFieldHome({ storeId: OUTLET_ID, agentUserId }));

console.log = console.info = () => {};
const { db } = await openLargeOutlet();
await addRoutes(db);
await addPastSales(db, 0, 1000);
await addVisits(db);
const short = { old: await openHome(OLD_HAND), newcomer: await openHome(NEWCOMER) };
await addPastSales(db, 1000, LONG_HISTORY);
await addVisits(db);
const long = { old: await openHome(OLD_HAND), newcomer: await openHome(NEWCOMER) };
print(`with 1,000 sales: ${short.old.toFixed(0)} ms, ${short.newcomer.toFixed(0)} ms for somebody new`);
judge('with the long history, ms', long.old, 50);
judge('for somebody new, ms', long.newcomer, 50);
