import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { moveStock } from '../books/stock/stock';
import { PAYMENTS, takeMoney } from '../payments/settle';
import { signIn, type TestClient } from '../test-client';
import { startTestServer, type TestServer, TINY } from '../testing';

const COCOA = TINY.products[0];
let server: TestServer;
let cashier: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  cashier = await signIn(server, TINY.cashier, { deviceId: 'till-1' });
});
afterEach(() => server.stop());

function saleRow(quantity = 2) {
  const id = randomUUID();
  const createdAt = new Date().toISOString();
  const total = COCOA.price * quantity;
  return {
    id: randomUUID(),
    entity_type: 'transactions',
    entity_id: `${TINY.storeId}:${id}`,
    operation: 'create',
    queued_at: createdAt,
    payload: {
      type: 'transaction',
      idempotency_key: randomUUID(),
      transaction: {
        id,
        store_id: TINY.storeId,
        cashier_id: TINY.cashier.id,
        total_cents: total,
        subtotal_cents: total,
        tax_cents: 0,
        payment_method: 'cash',
        payment_status: 'completed',
        created_at: createdAt,
      },
      items: [
        { id: randomUUID(), product_id: COCOA.id, product_name: COCOA.name, quantity, unit_price_cents: COCOA.price },
      ],
      adjustments: [
        { adjustment_id: randomUUID(), store_id: TINY.storeId, product_id: COCOA.id, quantity_change: -quantity },
      ],
    },
  };
}

const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();
const cocoaStock = () => server.store.get('inventory', `${TINY.storeId}:${COCOA.id}`)?.quantity;

describe('push', () => {
  it.each(['before', 'after'])('gives a sale that comes %s its customer’s merge to the one who stays', async (when) => {
    const twin = { id: randomUUID(), name: 'Adwoa', phone: '0240000099' };
    const customer = {
      id: randomUUID(),
      entity_type: 'customers',
      entity_id: twin.id,
      operation: 'create',
      payload: twin,
    };
    const sale = saleRow();
    const { id } = Object.assign(sale.payload.transaction, { customer_id: twin.id });
    const [first, second] = when === 'before' ? [sale, customer] : [customer, sale];
    await cashier.push(first);
    const taken = server.store.get('sales', id);
    await cashier.push(second);
    for (const table of ['transactions', 'sales'])
      expect(server.store.get(table, id)?.customer_id).toBe(TINY.customerId);
    // Another till that has taken the sale by then only takes a newer one.
    expect(Number(server.store.get('sales', id)?.version)).toBeGreaterThan(Number(taken?.version ?? 0));
  });

  it('keeps where a shop is, and whose, when the office had typed its number already', async () => {
    const rep = await signIn(server, TINY.rep, { deviceId: 'phone' });
    const shop = { latitude: 5.6, longitude: -0.2, town: 'Osu', primary_owner_id: TINY.rep.id };
    const [entity_type, operation] = ['customers', 'create'];
    const add = (payload: object) =>
      rep.push({ id: randomUUID(), entity_type, entity_id: randomUUID(), operation, payload });
    await add({ ...shop, name: 'Esi’s shop', phone: '0240000099' });
    const { name } = server.store.get('customers', TINY.customerId) ?? {};
    expect(await add({ name: 'Again', phone: '0240000099', town: 'Tema', latitude: 1 })).toMatchObject({
      row: { ...shop, name },
    });
  });

  it('takes from a customer whom a payment sends along only where they are, and whom nobody knew', async () => {
    const merged = randomUUID();
    const twin = { name: 'Adwoa', phone: '0240000099' };
    const [entity_type, operation] = ['customers', 'create'];
    await cashier.push({ id: randomUUID(), entity_type, entity_id: merged, operation, payload: twin });
    const known = server.store.get('customers', TINY.customerId);
    const old = { name: 'Before her wedding', phone: '0240000098', latitude: 5.6, longitude: -0.2 };
    const unheard = randomUUID();
    for (const entity_id of [TINY.customerId, merged, unheard]) {
      const sent = { id: randomUUID(), entity_type, entity_id, operation: 'update', balance_only: true };
      expect(await cashier.push({ ...sent, payload: { id: entity_id, ...old } })).toMatchObject({ success: true });
    }
    const { latitude, longitude } = old;
    const { name, phone } = known ?? {};
    expect(server.store.get('customers', TINY.customerId)).toMatchObject({ name, phone, latitude, longitude });
    expect(server.store.get('customers', unheard)).toMatchObject(old);
  });

  it('records a sale once, whatever the network does to the answer', async () => {
    const sale = saleRow(2);
    server.faults.next('/sync/push', { kind: 'answer-lost' });
    await expect(cashier.push(sale)).rejects.toThrow();
    const repeat = await cashier.push(sale);
    // The device made a new outbox row for the same sale.
    const requeued = await cashier.push({ ...sale, id: randomUUID() });

    expect(repeat).toMatchObject({ id: sale.id, success: true, idempotent_hit: true });
    expect(requeued).toMatchObject({ success: true, idempotent_hit: true });
    expect(server.store.ofOutlet('sales', TINY.storeId)).toHaveLength(1);
    expect(cocoaStock()).toBe(COCOA.stock - 2);
  });

  it('takes off the shelf what was sold since a count, though the till that counted has a clock that is ahead', async () => {
    const manager = await signIn(server, TINY.owner, { deviceId: 'till-2' });
    const figures = { quantity_change: -4, counted_quantity: COCOA.stock - 4, count_base_quantity: COCOA.stock };
    const payload = { adjustment_id: randomUUID(), product_id: COCOA.id, adjustment_type: 'manual', ...figures };
    const record = { entity_type: 'inventory', entity_id: `${TINY.storeId}:${COCOA.id}`, operation: 'update' };
    await manager.push({ id: randomUUID(), ...record, queued_at: inSeconds(40), payload });
    await cashier.push(saleRow(2));
    expect(cocoaStock()).toBe(COCOA.stock - 6);

    await cashier.push({ ...saleRow(1), queued_at: inSeconds(-60) });
    expect(cocoaStock()).toBe(COCOA.stock - 6);
    const { issues } = await manager.get(`/stores/${TINY.storeId}/reconciliation`);
    expect(issues.filter((issue: { kind: string }) => issue.kind === 'difference')).toEqual([]);
  });

  it('ends a count at what lay there, though its till had yet to hear of a delivery, and others went on selling', async () => {
    const { store } = server;
    const product = { id: randomUUID(), store_id: TINY.storeId };
    const moved = (change: number, at: string) => ({ storeId: product.store_id, productId: product.id, change, at });
    store.change({}, (write) => {
      write.put('products', { ...product, name: 'Yams', is_active: true });
      moveStock(write, store, { id: randomUUID(), type: 'consignment', ...moved(24, inSeconds(-100)) });
      moveStock(write, store, { id: randomUUID(), type: 'sale', ...moved(-3, inSeconds(-20)) });
    });
    const times = { client_timestamp: inSeconds(-10), queued_at: inSeconds(-10) };
    const figures = { quantity_change: 23, counted_quantity: 23, count_base_quantity: 0 };
    const payload = { ...figures, product_id: product.id, counted_at: inSeconds(-50), heard_at: inSeconds(-200) };
    const record = { entity_type: 'inventory', entity_id: `${TINY.storeId}:${product.id}`, operation: 'update' };
    const manager = await signIn(server, TINY.owner, { deviceId: 'till-2' });
    expect(await manager.push({ id: randomUUID(), ...record, ...times, payload })).toMatchObject({ success: true });
    expect(store.get('inventory', `${TINY.storeId}:${product.id}`)?.quantity).toBe(20);
  });

  it('takes back no more than was bought, over all returns of a sale', async () => {
    const owner = await signIn(server, TINY.owner);
    const sale = saleRow(2);
    const returnRow = () => {
      const row = saleRow(-2);
      const metadata = { type: 'return', originalTransactionId: sale.payload.transaction.id };
      return { ...row, payload: { ...row.payload, transaction: { ...row.payload.transaction, metadata } } };
    };
    await cashier.push(sale);
    expect(await owner.push(returnRow())).toMatchObject({ success: true });
    expect(await owner.push(returnRow())).toMatchObject({ code: 'OVER_RETURN' });
  });

  it('takes a row that was changed on the device after its answer got lost', async () => {
    const customer = {
      id: randomUUID(),
      entity_type: 'customers',
      entity_id: randomUUID(),
      operation: 'create',
      payload: { name: 'Yaw', store_id: TINY.storeId },
    };
    await cashier.push(customer);
    await cashier.push({ ...customer, payload: { ...customer.payload, town: 'Tema' } });
    expect(server.store.get('customers', customer.entity_id)).toMatchObject({ name: 'Yaw', town: 'Tema' });

    // The row that made them waited for its author, while a colleague's edit went ahead.
    const [id, of] = [randomUUID(), { ...customer, entity_id: randomUUID() }];
    await cashier.push({ ...of, id, operation: 'update', payload: { ...customer.payload, name: 'Yaa' } });
    await cashier.push({ ...of, id: randomUUID() });
    expect(server.store.get('customers', of.entity_id)).toMatchObject({ name: 'Yaa' });
  });

  it('refuses an edit of what another device has changed since, but not a second edit of one device', async () => {
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    const edit = (changes: object, version: number) => ({
      id: randomUUID(),
      entity_type: 'products',
      entity_id: COCOA.id,
      operation: 'update',
      payload: { id: COCOA.id, ...changes, changed_fields: Object.keys(changes), version },
    });
    expect(await owner.push(edit({ price_cents: 4600 }, 1))).toMatchObject({ success: true });
    expect(await owner.push(edit({ price_cents: 4700 }, 1))).toMatchObject({ success: true });

    const manager = await signIn(server, TINY.owner, { deviceId: 'phone' });
    const stale = await manager.push(edit({ name: 'Cocoa tin' }, 1));
    expect(stale).toMatchObject({ success: false, code: 'VERSION_CONFLICT' });
    expect(stale.conflicts[0].server).toMatchObject({ price_cents: 4700, version: 3 });
    expect(server.store.get('products', COCOA.id)?.name).toBe(COCOA.name);
  });

  it('keeps the fee of an order that a device changes unaware of it, having raised the version itself', async () => {
    const order = { id: randomUUID(), store_id: TINY.storeId, fulfillment_status: 'processing', shipping_cents: 0 };
    for (const changes of [order, { shipping_cents: 300 }, { notes: 'Ring first' }])
      server.store.change({ deviceId: 'office' }, (write) => write.put('orders', { id: order.id, ...changes }));
    const payload = { ...order, delivery_settlement: 'store_collect', version: 2 };
    const phone = await signIn(server, TINY.owner, { deviceId: 'phone' });
    await phone.push({
      ...{ id: randomUUID(), entity_type: 'orders', entity_id: order.id, operation: 'update' },
      payload,
    });
    expect(server.store.get('orders', order.id)).toMatchObject({ shipping_cents: 300 });
  });

  it('knows who wrote a row that somebody else sends', async () => {
    const owner = await signIn(server, TINY.owner, { deviceId: 'till-1' });
    const written = { ...saleRow(1), queued_by_user_id: TINY.cashier.id };
    expect(await owner.push(written)).toMatchObject({
      ...{ code: 'AUTHOR_UNVERIFIED', author_user_id: TINY.cashier.id },
      error: 'Kofi Boateng has to sign in at this till.',
    });

    const { outbox_author_token } = await cashier.get(`/stores/${TINY.storeId}/bootstrap`);
    expect(await owner.push({ ...written, outbox_author_token })).toMatchObject({ success: true });
  });

  it('takes nothing from a manager in the name of an owner who has left', async () => {
    server.store.change({}, (write) => {
      write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' });
      write.put('store_members', { id: TINY.owner.memberId, status: 'revoked', revoked_at: inSeconds(60) });
    });
    const forged = { ...saleRow(1), queued_by_user_id: TINY.owner.id };
    expect(await cashier.push(forged)).toMatchObject({ success: false, code: 'AUTHOR_UNVERIFIED' });
  });

  const newPrice = () => ({
    id: randomUUID(),
    entity_type: 'products',
    entity_id: COCOA.id,
    operation: 'update',
    payload: { price_cents: 1 },
  });

  it('lets nobody do more than their job allows, nor after their access ended', async () => {
    expect(await cashier.push(newPrice())).toMatchObject({ success: false, code: 'PERMISSION_DENIED' });

    const before = saleRow(1);
    server.store.change({}, (write) =>
      write.put('store_members', {
        id: TINY.cashier.memberId,
        status: 'revoked',
        revoked_at: inSeconds(60),
      }),
    );
    const after = { ...saleRow(1), queued_at: inSeconds(61) };
    const answer = await cashier.post('/sync/push', { device: { id: 'till-1' }, operations: [before, after] });
    expect(answer).toMatchObject({
      drain_only: true,
      membership_status: 'revoked',
      results: [{ success: true }, { success: false, reason: 'after_revoke' }],
    });
  });

  it.each(['revoked', 'suspended'] as const)(
    'lets prices of who was %s wait for the staff, whatever time they name',
    async (status) => {
      server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
      const { outbox_author_token } = await cashier.get(`/stores/${TINY.storeId}/bootstrap`);
      server.store.change({}, (write) =>
        write.put('store_members', { id: TINY.cashier.memberId, status, [`${status}_at`]: inSeconds(60) }),
      );
      const price = { ...newPrice(), queued_at: inSeconds(1) };
      expect(await cashier.push(price)).toMatchObject({ success: false, reason: 'after_revoke' });
      const owner = await signIn(server, TINY.owner, { deviceId: 'till-1' });
      const handedIn = { ...price, queued_by_user_id: TINY.cashier.id, outbox_author_token };
      expect(await owner.push(handedIn)).toMatchObject({ success: true });
    },
  );

  it('takes no row so long that downloads would end with it', async () => {
    const sale = saleRow(1);
    Object.assign(sale.payload.transaction, { notes: 'x'.repeat(200_000) });
    expect(await cashier.push(sale)).toMatchObject({ success: false, code: 'record_too_long' });
    expect(server.store.ofOutlet('sales', TINY.storeId)).toHaveLength(0);
  });

  it("doesn't touch what belongs to another merchant", async () => {
    const merchant = { id: 'm2', name: 'Others', owner_user_id: 'u2' };
    server.store.change({}, (write) => {
      write.put('merchants', merchant);
      write.put('products', { id: randomUUID(), merchant_id: 'm2', name: 'Theirs' });
      write.put('customers', { id: randomUUID(), store_id: 's2', name: 'Their customer' });
    });
    const owner = await signIn(server, TINY.owner, { deviceId: 'office' });
    for (const table of ['products', 'customers']) {
      const theirs = server.store.all(table).find((row) => /^Their/.test(String(row.name)));
      const edit = { entity_type: table, entity_id: theirs?.id, operation: 'update', payload: { name: 'Ours' } };
      expect(await owner.push({ id: randomUUID(), ...edit })).toMatchObject({ code: 'PERMISSION_DENIED' });
    }
  });

  it('leaves nothing of an operation that fails half-way', async () => {
    const sale = saleRow(1);
    // The second movement names no place that exists, after the sale and its first movement were written.
    sale.payload.adjustments.push({
      ...sale.payload.adjustments[0],
      adjustment_id: randomUUID(),
      product_id: '',
    } as never);
    expect(await cashier.push(sale)).toMatchObject({ success: false });
    expect(server.store.ofOutlet('sales', TINY.storeId)).toHaveLength(0);
    expect(cocoaStock()).toBe(COCOA.stock);
  });
});

describe('the customer ledger', () => {
  it('takes store credit for payment, and not for a debt', async () => {
    const sale = saleRow(1);
    const saleId = sale.payload.transaction.id;
    const ledgerRow = (fields: object) => {
      const payload = { customer_id: TINY.customerId, ...fields };
      return {
        id: randomUUID(),
        entity_type: 'credit_transactions',
        entity_id: randomUUID(),
        operation: 'create',
        payload,
      };
    };
    const notes = `Store credit applied to sale ${saleId}`;
    await cashier.push(ledgerRow({ type: 'payment', amount_cents: -1_000_000 }));
    await cashier.push(sale);
    const spent = await cashier.push(ledgerRow({ type: 'debit', amount_cents: 400, transaction_id: saleId, notes }));
    expect(spent).toMatchObject({ success: true });
    expect(server.store.get('sales', saleId)).toMatchObject({ buyer_payment_status: 'paid' });
  });

  it('settles a sale whose charge comes last: paid from a phone, or its goods brought back', async () => {
    const owner = await signIn(server, TINY.owner);
    const [paid, returned] = [saleRow(2), saleRow(2)];
    const back = saleRow(-2);
    const originalTransactionId = returned.payload.transaction.id;
    const undoLegs = { money: [{ kind: 'this_sale_debt', method: null, amountCents: 9000 }] };
    Object.assign(back.payload.transaction, { metadata: { type: 'return', originalTransactionId, undoLegs } });
    for (const { payload } of [paid, returned, back])
      Object.assign(payload.transaction, { payment_method: 'on_account', customer_id: TINY.customerId });
    for (const row of [paid, returned, back]) expect(await owner.push(row)).toMatchObject({ success: true });

    const payment = { id: randomUUID(), store_id: TINY.storeId, method: 'mobile_money', amount_cents: 9000 };
    const sale_id = paid.payload.transaction.id;
    const { store } = server;
    store.change({}, (write) => takeMoney(write, store, write.put(PAYMENTS, { ...payment, sale_id })));
    for (const { payload } of [paid, returned]) {
      const charge = { customer_id: TINY.customerId, transaction_id: payload.transaction.id, type: 'debit' };
      const row = {
        id: randomUUID(),
        entity_type: 'credit_transactions',
        entity_id: randomUUID(),
        operation: 'create',
      };
      await owner.push({ ...row, payload: { ...charge, amount_cents: 9000 } });
    }
    expect(store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(0);
  });

  it('adds up to the balance, and pays no more than is owed', async () => {
    const sale = saleRow(2);
    Object.assign(sale.payload.transaction, { payment_method: 'on_account', customer_id: TINY.customerId });
    const saleId = sale.payload.transaction.id;
    const ledger = (amount: number, type: string, more = {}) => ({
      id: randomUUID(),
      entity_type: 'credit_transactions',
      entity_id: randomUUID(),
      operation: 'create',
      payload: { customer_id: TINY.customerId, amount_cents: amount, type, store_id: TINY.storeId, ...more },
    });
    const debt = ledger(9000, 'debit', { transaction_id: saleId });
    const cheque = ledger(-1000, 'cheque', { cheque_details: { status: 'pending' } });
    const payment = ledger(-5000, 'payment');
    for (const row of [sale, debt, cheque, payment]) expect(await cashier.push(row)).toMatchObject({ success: true });
    const balance = () => server.store.get('customers', TINY.customerId)?.credit_balance_cents;
    expect(balance()).toBe(4000);

    const share = (amount: number) => ({
      id: randomUUID(),
      entity_type: 'payment_allocations',
      entity_id: randomUUID(),
      operation: 'create',
      payload: {
        customer_id: TINY.customerId,
        credit_transaction_id: payment.entity_id,
        sale_id: saleId,
        amount_cents: amount,
      },
    });
    expect(await cashier.push(share(5000))).toMatchObject({ success: true });
    expect(await cashier.push(share(1))).toMatchObject({
      reason: 'allocation_rejected',
      code: 'ALLOCATION_OVER_PAYMENT',
    });
    expect(server.store.get('sales', saleId)).toMatchObject({
      amount_paid_cents: 5000,
      buyer_payment_status: 'partially_paid',
    });

    cheque.payload = {
      ...cheque.payload,
      cheque_details: { status: 'cleared', status_history: [{ status: 'deposited' }] },
    } as never;
    await (await signIn(server, TINY.owner)).push({ ...cheque, id: randomUUID(), operation: 'update' });
    expect(balance()).toBe(3000);
  });
});

describe('pull', () => {
  it('brings another device everything since its snapshot, page by page, and then only news', async () => {
    const { oplog_watermark } = await cashier.get(`/stores/${TINY.storeId}/bootstrap`);
    await cashier.push(saleRow(1));
    const pull = (cursor: string) => cashier.post('/sync/pull', { protocol: 'oplog', cursor, device_id: 'till-2' });

    const page = await pull(oplog_watermark);
    expect(BigInt(page.cursor)).toBeGreaterThan(BigInt(oplog_watermark));
    expect(BigInt(page.cursor)).toBeGreaterThan(BigInt(Number.MAX_SAFE_INTEGER));
    const sale = page.changes.find((change: { table: string }) => change.table === 'transactions');
    expect(sale.data.items).toHaveLength(1);
    expect(page.server_counts).toMatchObject({ products: 3, inventory: 3, inventory_quantity_sum: 88 });
    expect(await pull(page.cursor)).toMatchObject({ changes: [], cursor: page.cursor, hasMore: false });

    server.store.compact();
    await cashier.push(saleRow(1));
    await expect(pull(oplog_watermark)).rejects.toMatchObject({ status: 409, body: { error: 'bootstrap_required' } });
    const lastWeek = new Date(Date.now() - 7 * 86_400_000).toISOString();
    const byTime = await cashier.post('/sync/pull', { last_sync: lastWeek, device_id: 'till-2' });
    expect(byTime.changes.filter((change: { table: string }) => change.table === 'transactions')).toHaveLength(2);
  });
});

it('never ends a page between an order and its lines, which another till would take for the whole order', async () => {
  const { oplog_watermark: cursor } = await cashier.get(`/stores/${TINY.storeId}/bootstrap`);
  server.store.change({}, (write) => {
    for (let n = 1; n < 500; n += 1) write.put('customers', { id: TINY.customerId, name: `Adwoa ${n}` });
  });
  await cashier.push(saleRow(1));
  const pull = (after: string) => cashier.post('/sync/pull', { protocol: 'oplog', cursor: after, device_id: 'till-2' });
  const first = await pull(cursor);
  // A till writes 500 changes at once, and would part a longer page itself.
  expect(first.changes).toHaveLength(499);
  const { changes } = await pull(first.cursor);
  const tables = changes.slice(0, 3).map((change: { table: string }) => change.table);
  expect(tables).toEqual(['transactions', 'sale_items', 'sales']);
});

it('tells who asks by time of each row as it is now, so that a pull stopped halfway leaves nothing older behind', async () => {
  for (const name of ['Adwoa', 'Adwoa S.']) {
    server.store.change({}, (write) => write.put('customers', { id: TINY.customerId, name }));
  }
  const { changes } = await cashier.post('/sync/pull', { last_sync: null });
  const told = changes.filter((change: { entity_id: string }) => change.entity_id === TINY.customerId);
  expect(told).toMatchObject([{ data: { name: 'Adwoa S.' } }]);
});
