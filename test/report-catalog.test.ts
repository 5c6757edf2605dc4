import { describe, expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { TILL_HUB_DEFINITIONS } from '@/lib/reports/definitions';
import { composeTillHubEntries } from '@/lib/reports/hub';
import { getReportCatalog } from '@/services/reports/catalog';
import { getAgreedPricesReport, listListingExceptions } from '@/services/reports/sale-controls';
import { withOpenTill } from '@/services/sales/testing';
import { recordSale } from '../server/books/money/sales';
import { TINY } from '../server/testing';

const { storeId, products, owner } = TINY;
const server = withOpenTill();
const [everything, nothing] = [() => true, () => false];

const statesOf = async (can: () => boolean) => {
  const catalog = await getReportCatalog(storeId, can);
  const entries = composeTillHubEntries(catalog, can);
  return {
    source: catalog.source,
    states: [...new Set(entries.map(({ state }) => state))],
    ids: entries.map(({ id }) => id),
  };
};

const makeCashier = () =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'cashier' }));

describe('the hub', () => {
  it('lists what works from local rows on a till that never had the catalog', async () => {
    server().faults.always('/reports/catalog', { kind: 'status', status: 400 });
    const { source, states, ids } = await statesOf(everything);
    expect([source, states]).toEqual(['offline_core', ['open']]);
    expect(ids).toEqual(expect.arrayContaining(['tax_report', 'sales_by_hour', 'slow_stock']));
    expect(ids).not.toContain('stock_snapshot');
  });

  it("is locked for a cashier, whose catalog doesn't lock the owner out later", async () => {
    makeCashier();
    expect(await statesOf(nothing)).toMatchObject({ source: 'network', states: ['locked'] });
    server().faults.always('/reports/catalog', { kind: 'status', status: 400 });
    expect(await statesOf(everything)).toEqual({
      source: 'cache',
      states: ['open'],
      ids: TILL_HUB_DEFINITIONS.map(({ id }) => id),
    });
    expect(await statesOf(nothing)).toMatchObject({ source: 'cache', states: ['locked'] });
  });

  it("hides what the outlet doesn't offer", () => {
    const exclusions = [{ id: 'tax_report', reasons: [{ code: 'permission', lock: true }, { code: 'auto_rule' }] }];
    expect(
      composeTillHubEntries({ artifacts: [], exclusions, source: 'cache' }, everything, { staffCashUpsVisible: false }),
    ).toEqual([]);
  });
});

describe('sales to look at', () => {
  function sell(created_at: string, line: object, payment_status = 'completed'): void {
    const { store } = server();
    const header = {
      id: newId(),
      store_id: storeId,
      total_cents: 2000,
      payment_method: 'cash',
      payment_status,
      created_at,
    };
    const lines = [
      { id: newId(), product_id: products[0].id, product_name: 'Cocoa', quantity: 2.5, unit_price_cents: 800, ...line },
    ];
    store.change({}, (write) => recordSale(write, store, { header, lines, movements: [], idempotencyKey: null }));
  }

  it('are refused to a cashier', async () => {
    makeCashier();
    await expect(getAgreedPricesReport(storeId)).rejects.toMatchObject({ statusCode: 403 });
    await expect(listListingExceptions(storeId)).rejects.toMatchObject({ statusCode: 403 });
  });

  it("hold the agreed prices of the outlet's days, without voided sales", async () => {
    server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, timezone: 'Africa/Lagos' }));
    const agreed = {
      price_source: 'agreed',
      prior_unit_price_cents: 1000,
      unit_cost_cents: 850,
      agreed_approver_user_id: owner.id,
    };
    for (const at of ['2025-03-09T23:30:00.000Z', '2025-03-10T23:30:00.000Z']) sell(at, agreed);
    sell('2025-03-10T10:00:00.000Z', agreed, 'voided');
    sell('2025-03-10T10:00:00.000Z', {});
    const { lines } = await getAgreedPricesReport(storeId, { from: '2025-03-10', to: '2025-03-10' });
    expect(lines).toMatchObject([{ created_at: '2025-03-09T23:30:00.000Z', given_away_cents: 500, below_cost: true }]);
  });

  it('hold a sale that arrives after its product was turned off', async () => {
    sell('2025-03-09T10:00:00.000Z', {});
    server().store.change({}, (write) =>
      write.put('store_products', { store_id: storeId, product_id: products[0].id, is_active: false }),
    );
    sell('2025-03-10T10:00:00.000Z', {});
    expect(await listListingExceptions(storeId)).toMatchObject([
      { kind: 'sale', exceptions: [{ timing: 'sold_before_delist' }] },
    ]);
  });
});
