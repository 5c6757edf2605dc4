import { expect, it } from 'vitest';
import { partnerDeliveryDraft, partnerDeliveryInput } from '@/lib/customers/partners/delivery';
import { newId } from '@/lib/ids';
import { changesSince } from '@/lib/values/changes';
import { readRecord } from '@/lib/values/server-row';
import { createMerchantSupplier, updateMerchantSupplier } from '@/services/catalog/business-api-service';
import { saveOutletUnits } from '@/services/catalog/save-at-outlets';
import { createCategory, updateCategory } from '@/services/catalog/shelf-labels';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { createPartner, getPartner, savePartnerDelivery, updatePartner } from '@/services/customers/partners';
import { fetchFieldPlanRoute, saveFieldPlanRoute } from '@/services/field/plan';
import { isBookingChanged, loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { hydrateOutlet, PayoutNumberChangedError, saveOutletConfiguration } from '@/services/organisation/outlets';
import { updateChequeDetails } from '@/services/receivables';
import { CHEQUE, cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { jobOf, rolePackService, staffService } from '@/services/session/staff';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { signIn, type TestClient } from '../server/test-client';
import { TINY } from '../server/testing';
import { openTill } from './tills';
import { touched } from './touched';

const { merchantId, storeId, customerId, cashier, rep, owner, products, pieceId, boxId } = TINY;
const server = withOpenTill();
const stored = (table: string, id: string) => server().store.get(table, id);
const at = `/stores/${storeId}`;

interface Form {
  /** While this form is open. */
  colleague: () => Promise<unknown>;
  save: () => Promise<unknown>;
  now: () => unknown;
  /** What both of them did. */
  both: object;
}

async function supplier(colleague: TestClient): Promise<Form> {
  const opened = await createMerchantSupplier(merchantId, { name: 'Golden Coast', contact_phone: '020' });
  const path = `/merchants/${merchantId}/suppliers/${opened.id}`;
  return {
    colleague: () => colleague.patch(path, { is_active: false, contact_phone: '024' }),
    save: () => updateMerchantSupplier(merchantId, opened.id, changesSince(opened, { ...opened, description: 'Cash' })),
    now: () => stored('suppliers', opened.id),
    both: { is_active: false, contact_phone: '024', description: 'Cash' },
  };
}

async function partner(colleague: TestClient): Promise<Form> {
  const typed = { name: 'The Inn', kind: 'company', notes: null, notices: null, minimum_order_cents: 0 } as const;
  const { id } = await createPartner(storeId, typed);
  const { partner: opened } = await getPartner(storeId, id);
  return {
    colleague: () => colleague.patch(`${at}/partners/${id}`, { is_active: false, minimum_order_cents: 99_900 }),
    save: () => updatePartner(storeId, id, changesSince(opened, { ...typed, notices: 'Ask for the card' })),
    now: () => stored('partners', id),
    both: { is_active: false, minimum_order_cents: 99_900, notices: 'Ask for the card' },
  };
}

async function delivery(colleague: TestClient): Promise<Form> {
  const typed = { name: 'The Inn', kind: 'company', notes: null, notices: null, minimum_order_cents: 0 } as const;
  const { id } = await createPartner(storeId, typed);
  const opened = partnerDeliveryInput({ ...partnerDeliveryDraft(), anchorDate: '2026-01-05' });
  await savePartnerDelivery(storeId, id, changesSince({}, opened));
  return {
    colleague: () => colleague.put(`${at}/partners/${id}/delivery`, { ...opened, weekdays: [1, 3], city: 'Tema' }),
    save: () =>
      savePartnerDelivery(storeId, id, changesSince(opened, { ...opened, weekdays: [1, 5], cutoff_time: '12:00' })),
    now: () => stored('partner_details', id)?.delivery,
    both: { weekdays: [1, 3, 5], city: 'Tema', cutoff_time: '12:00' },
  };
}

async function rolePack(colleague: TestClient): Promise<Form> {
  const fields = { name: 'Counter lead', role_ids: ['returns', 'discounts'] };
  const { id } = await rolePackService.createPack(merchantId, fields);
  const path = `/merchants/${merchantId}/role-packs/${id}/items`;
  const form = { name: 'Counter', role_ids: ['returns', 'discounts', 'products'] };
  return {
    colleague: () => colleague.put(path, { role_ids: ['returns'] }),
    save: () => rolePackService.updatePack(merchantId, id, changesSince(fields, form)),
    now: () => stored('merchant_role_packs', id),
    both: { name: 'Counter', role_ids: ['returns', 'products'] },
  };
}

async function job(colleague: TestClient): Promise<Form> {
  const ids = [];
  for (const [name, role] of Object.entries({ Lead: 'returns', Helper: 'products' }))
    ids.push((await rolePackService.createPack(merchantId, { name, role_ids: [role] })).id);
  const [lead = '', helper = ''] = ids;
  const path = `${at}/staff/${cashier.memberId}/role`;
  await colleague.patch(path, { role: 'cashier', pack_ids: [lead] });
  const team = await staffService.fetchMembersFromServer(storeId, { refreshLocal: false });
  const opened = team.flatMap((member) => (member.memberId === cashier.memberId ? jobOf(member) : []))[0];
  if (!opened) throw new Error('No cashier');
  return {
    colleague: () => colleague.patch(path, { role: 'supervisor', pack_ids: [] }),
    save: () =>
      staffService.updateJob(storeId, cashier.memberId, changesSince(opened, { ...opened, packIds: [lead, helper] })),
    now: () => stored('store_members', cashier.memberId),
    both: { role: 'supervisor', packs: [{ id: helper, name: 'Helper' }] },
  };
}

async function unitAtOutlet(colleague: TestClient): Promise<Form> {
  const { id } = products[0];
  const path = `/merchants/${merchantId}/products/${id}/stores/${storeId}/sell-options`;
  const changes = changesSince({ marketplace_enabled: null }, { marketplace_enabled: false });
  return {
    colleague: () => colleague.put(path, { units: [{ uom_id: pieceId, sell_price_cents: 950 }] }),
    save: () => saveOutletUnits(merchantId, id, storeId, [{ uom_id: pieceId, changes }]),
    now: () => stored('store_product_sell_options', `${storeId}:${id}:${pieceId}`),
    both: { sell_price_cents: 950, marketplace_enabled: false, is_active: true },
  };
}

async function route(colleague: TestClient): Promise<Form> {
  const others = ['a', 'b'].map(() => newId());
  server().store.change({}, (write) => {
    for (const id of others) write.put('customers', { id, store_id: storeId, name: id });
  });
  const stopAt = (customer_id: string, planned_time: string | null = null) => ({ customer_id, planned_time });
  const [second = '', third = ''] = others;
  const of = { agentUserId: rep.id, weekday: 1 };
  const empty = { zone_name: null, stops: [] };
  const opened = { zone_name: 'Makola', stops: [stopAt(customerId), stopAt(second)] };
  await saveFieldPlanRoute(storeId, of, { opened: empty, route: opened });
  const body = { agent_user_id: rep.id, weekday: 1, zone_name: 'Osu' };
  const edited = { ...opened, stops: [stopAt(customerId, '09:30'), stopAt(second)] };
  return {
    colleague: () => colleague.put(`${at}/field-plan/routes`, { ...body, stops: [stopAt(customerId), stopAt(third)] }),
    save: () => saveFieldPlanRoute(storeId, of, { opened, route: edited }),
    now: () => fetchFieldPlanRoute(storeId, of),
    both: { route: { zone_name: 'Osu' }, stops: [stopAt(customerId, '09:30'), stopAt(third)] },
  };
}

const saveOutlet = async (before: Awaited<ReturnType<typeof hydrateOutlet>>, form: Partial<typeof before.form>) =>
  saveOutletConfiguration({
    merchantId,
    before,
    after: { ...before, form: { ...before.form, ...form } },
    canEditPayoutNumber: true,
    isOutletOwner: true,
  });

async function taxes(colleague: TestClient): Promise<Form> {
  const setUp = { enabled: true, mode: 'simulator', legal_name: 'Tiny' };
  await colleague.put(`${at}/fiscal/credentials`, setUp);
  const opened = await hydrateOutlet(merchantId, storeId);
  const sandbox = { mode: 'sandbox', tin: 'C0000000001', branch: '001', security_key: 'key' };
  return {
    colleague: () => colleague.put(`${at}/fiscal/credentials`, { ...setUp, ...sandbox }),
    save: () => saveOutlet(opened, { fiscalLegalName: 'Tiny Shop Ltd' }),
    now: () => stored('fiscal_credentials', storeId),
    both: { ...sandbox, enabled: true, legal_name: 'Tiny Shop Ltd' },
  };
}

async function creditPolicy(colleague: TestClient): Promise<Form> {
  const opened = await hydrateOutlet(merchantId, storeId);
  return {
    colleague: () => colleague.put(`${at}/business-credit-policy`, { block_business_credit_limit: 1 }),
    save: () => saveOutlet(opened, { defaultCreditLimit: '250' }),
    now: () => stored('store_settings', storeId),
    both: { block_business_credit_limit: 1, default_credit_limit_cents: 25_000 },
  };
}

it.each(Object.entries({ supplier, partner, delivery, rolePack, job, unitAtOutlet, route, taxes, creditPolicy }))(
  'keeps what both have changed: %s',
  async (_, open) => {
    const colleague = await signIn(server(), owner, { storeId, deviceId: 'colleague' });
    await (await openTill(server(), 'office', owner))(async () => {
      const form = await open(colleague);
      await form.colleague();
      await form.save();
      expect(await form.now()).toMatchObject(form.both);
    });
  },
);

it('asks whose payout number holds, as a name or a network belongs to one number', async () => {
  const colleague = await signIn(server(), owner, { storeId, deviceId: 'colleague' });
  const number = { account_number: '0241111111', mobile_network: 'mtn-gh', account_name: 'Ama' };
  const next = { account_number: '0201234567', mobile_network: 'vodafone-gh', account_name: 'Adom Trading' };
  await colleague.put(`${at}/payout-profile`, number);
  await (await openTill(server(), 'office', owner))(async () => {
    const opened = await hydrateOutlet(merchantId, storeId);
    await colleague.put(`${at}/payout-profile`, next);
    const refused = await saveOutlet(opened, { payoutAccountName: 'Ama Mensah' }).catch((error) => error);
    expect(refused).toBeInstanceOf(PayoutNumberChangedError);
    expect(refused.now).toMatchObject({ account_name: 'Adom Trading', mobile_network: 'vodafone-gh' });
    expect(stored('payout_profiles', storeId)).toMatchObject(next);

    const payoutToken = refused.now.snapshot_token;
    await saveOutlet(opened, { payoutAccountNumber: '0242222222', payoutToken });
    expect(stored('payout_profiles', storeId)).toMatchObject({ ...number, account_number: '0242222222' });
  });
});

it('drops nothing from an order that somebody else has edited since it was opened', async () => {
  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  const orderId = await sell(cocoaFor(2000, 'on_account', 2000, later));
  await runSyncCycle('manual');
  const { items, snapshot_token: expectedToken } = await loadRepBookingEditContext(storeId, orderId);
  const lines = items.map(({ id, quantity }) => ({ id, quantity }));
  const edit = { storeId, orderId, customerConfirmed: true, expectedToken };
  const added = { id: newId(), product_id: products[1].id, quantity: 1 };
  await saveRepBookingEdit({ ...edit, items: [...lines, added] });
  await saveRepBookingEdit({ ...edit, items: [...lines, added] });
  const refused = await saveRepBookingEdit({ ...edit, items: lines }).catch((error) => error);
  expect(isBookingChanged(refused)).toBe(true);
  expect(stored('sale_items', added.id)?.deleted_at ?? null).toBeNull();
});

it('keeps what two tills changed of one shelf, one cheque and one product’s units before they heard of each other', async () => {
  const [office, counter] = [await openTill(server(), 'office'), await openTill(server(), 'counter')];
  const actor = { userId: cashier.id, displayName: 'Kofi', role: 'manager' };
  const sync = () => runSyncCycle('manual');
  const saveUnits = (soldFirst?: string) =>
    saveProductUomStack(products[0].id, [
      { uom_id: pieceId, conversion_factor: 1, allow_selling: true, is_default_pos: soldFirst === pieceId },
      { uom_id: boxId, conversion_factor: 12, allow_selling: true, is_default_pos: soldFirst === boxId },
    ]);
  const [shelf, cheque] = await office(async () => {
    await sell(cocoaFor(2000, 'cheque', 2000, { chequeDetails: CHEQUE }));
    const { id } = await createCategory({ storeId, name: 'Drinks' });
    await saveUnits();
    await sync();
    const taken = await readRow('credit_transactions', "type = 'cheque'");
    return [id, String(taken?.id)];
  });
  await counter(sync);
  await office(async () => {
    await updateCategory(shelf, touched({ name: 'Cold drinks' }));
    await updateChequeDetails(cheque, touched({ chequeNumber: '000999' }), actor);
    await saveUnits(boxId);
  });
  await counter(async () => {
    await updateCategory(shelf, touched({ description: 'By the door' }));
    await updateChequeDetails(cheque, touched({ amountCents: 2500 }), actor);
    await saveUnits(pieceId);
    await sync();
  });
  for (const till of [office, counter]) await till(sync);

  const both = [
    { name: 'Cold drinks', description: 'By the door' },
    { amount_cents: -2500, cheque_details: { cheque_number: '000999', amount_cents: 2500 } },
  ];
  expect([stored('product_categories', shelf), stored('credit_transactions', cheque)]).toMatchObject(both);
  const defaults = server()
    .store.ofProduct('product_uom_stacks', products[0].id)
    .filter((unit) => unit.is_default_pos);
  expect(defaults).toMatchObject([{ uom_id: boxId }]);
  for (const till of [office, counter]) {
    await till(async () => {
      const { cheque_details, ...row } = (await readRow('credit_transactions', `id = '${cheque}'`)) ?? {};
      const label = await readRow('product_categories', `id = '${shelf}'`);
      expect([label, { ...row, cheque_details: readRecord(cheque_details) }]).toMatchObject(both);
      const chosen = `SELECT uom_id FROM product_uom_stacks WHERE product_id = '${products[0].id}' AND is_default_pos = 1`;
      expect(await readRows(`${chosen} AND deleted_at IS NULL`)).toEqual([{ uom_id: boxId }]);
    });
  }
});
