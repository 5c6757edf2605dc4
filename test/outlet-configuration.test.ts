import { expect, it } from 'vitest';
import { parseDeliveryPricingPolicy } from '@/lib/organisation/delivery-policy';
import type { OutletConfiguration, OutletForm } from '@/lib/organisation/outlet-form';
import { generateStoreInfo } from '@/lib/receipts/sale-receipt';
import {
  cancelCloseOutlet,
  FiscalPendingDisableError,
  hydrateOutlet,
  requestCloseOutlet,
  saveOutletConfiguration,
} from '@/services/organisation/outlets';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { refreshPosPaymentPolicyFromApi, resolveStorePosPaymentMethods } from '@/services/settings/pos-payment-policy';
import { loadStoreTaxConfig } from '@/services/settings/store-tax';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { openTill } from './tills';

const { merchantId, storeId, owner } = TINY;
const server = withOpenTill();

const load = () => hydrateOutlet(merchantId, storeId);
const save = (before: OutletConfiguration, form: Partial<OutletForm>, rest: Partial<OutletConfiguration> = {}) =>
  saveOutletConfiguration({
    merchantId,
    before,
    after: { ...before, ...rest, form: { ...before.form, ...form } },
    canEditPayoutNumber: true,
    isOutletOwner: true,
  });

it('brings a new name, fee, tax and tenders to the till next door, which still sends goods against cash', async () => {
  const till = await openTill(server(), 'till');
  const office = await openTill(server(), 'office', owner);
  await till(() => refreshPosPaymentPolicyFromApi(storeId));
  await office(async () => {
    const before = await load();
    expect(before).toMatchObject({ unread: [], form: { displayName: 'Tiny Shop', taxIncluded: false } });
    const posPayments = before.posPayments.map((option) => ({ ...option, enabled: option.id !== 'card' }));
    const form = { displayName: 'Station Shop', taxIncluded: true, deliveryMode: 'flat_rate', deliveryFlatFee: '15' };
    await save(before, form as Partial<OutletForm>, { posPayments });
    expect((await load()).form).toMatchObject({ ...form, deliveryFlatFee: '15.00', fiscalMode: 'simulator' });
  });
  await till(async () => {
    await expectNoDrift(storeId);
    expect(await readRow('stores', `id = '${storeId}'`)).toMatchObject({ name: 'Station Shop' });
    expect(await loadStoreTaxConfig(storeId)).toMatchObject({ taxEnabled: true, taxRate: 0.2 });
    expect(await resolveStorePosPaymentMethods(storeId)).toEqual(['cash', 'mobile_money', 'cod']);
    const settings = await readRow('store_settings', `store_id = '${storeId}'`);
    expect(parseDeliveryPricingPolicy(settings?.delivery_pricing_policy)).toMatchObject({ flat_fee_cents: 1500 });
  });
});

it('prints the town to which a shop has moved', async () => {
  server().store.change({}, (write) => write.put('stores', { id: storeId, city: 'Tema' }));
  await (await openTill(server(), 'office', owner))(async () => {
    await save(await load(), { address: '9 Adum Street', town: 'Kumasi' });
    expect(generateStoreInfo(await readRow('stores')).location).toBe('9 Adum Street, Kumasi');
    expect((await load()).form.town).toBe('Kumasi');
  });
});

it('collects taxes at the tills exactly when the office does, whatever else of the save is refused', async () => {
  const till = await openTill(server(), 'till');
  const office = await openTill(server(), 'office', owner);
  const isTaxed = () =>
    till(async () => {
      await runSyncCycle('manual');
      return (await loadStoreTaxConfig(storeId)).taxEnabled;
    });
  await office(async () => save(await load(), { fiscalTin: 'C0000000271' }));
  expect(await isTaxed()).toBe(false);
  await office(async () => {
    server().faults.always(`/stores/${storeId}/profile`, { kind: 'status', status: 409 });
    await expect(save(await load(), { taxIncluded: true, displayName: 'Other' })).rejects.toThrow();
    server().faults.clear();
    expect((await load()).form.taxIncluded).toBe(true);
  });
  expect(await isTaxed()).toBe(true);
});

it('writes neither what it couldn’t read nor what somebody else has changed meanwhile', async () => {
  await (await openTill(server(), 'office', owner))(async () => {
    const warehouse = { merchant_id: merchantId, location_type: 'warehouse', name: 'Tema', is_active: true };
    server().store.change({}, (write) => write.put('inventory_locations', { id: 'tema', code: 'T', ...warehouse }));
    const assets = `/merchants/${merchantId}/outlets/${storeId}/assets`;
    server().faults.always(assets, { kind: 'status', status: 403 });
    const halfRead = await load();
    expect(halfRead).toMatchObject({ unread: ['assets'], warehouseIds: [] });
    server().faults.clear();
    server().store.change({}, (write) => write.put('stores', { id: storeId, phone: '+233200000009' }));
    for (const chosen of [{ warehouseIds: ['tema'] }, { partnerBooks: { police: 'wholesale' } }])
      await expect(save(halfRead, { email: 'never@example.com' }, chosen)).rejects.toThrow('Nothing is saved yet');
    await save(halfRead, { email: 'shop@example.com' });
    expect(await load()).toMatchObject({
      warehouseIds: ['tema'],
      form: { phone: '+233200000009', email: 'shop@example.com' },
    });
  });
});

it('turns a warehouse on without turning off the one that somebody else turned on meanwhile', async () => {
  await (await openTill(server(), 'office', owner))(async () => {
    const assets = `/merchants/${merchantId}/outlets/${storeId}/assets`;
    const client = await signIn(server(), owner, { storeId });
    server().store.change({}, (write) => {
      for (const id of ['tema', 'kumasi', 'tamale'])
        write.put('inventory_locations', {
          id,
          merchant_id: merchantId,
          location_type: 'warehouse',
          name: id,
          code: id,
        });
    });
    await client.put(assets, { warehouse_ids: ['tamale'] });
    const before = await load();
    await client.put(assets, { warehouse_ids: ['tamale', 'kumasi'] });
    await save(before, {}, { warehouseIds: ['tema'] });
    expect((await load()).warehouseIds.toSorted()).toEqual(['kumasi', 'tema']);
  });
});

it('keeps an outlet’s credit limit when only the blocking is switched', async () => {
  await (await openTill(server(), 'office', owner))(async () => {
    await save(await load(), { defaultCreditLimit: '500' });
    await save(await load(), { blockBusinessCreditLimit: true });
    expect((await load()).form).toMatchObject({ defaultCreditLimit: '500.00', blockBusinessCreditLimit: true });
  });
});

it.each([
  [{ deliveryMode: 'flat_rate', deliveryFlatFee: '15,5.0x' }, 'flat delivery fee'],
  [{ deliveryMode: 'free_over_threshold', deliveryFlatFee: '15', freeDeliveryThreshold: '0' }, 'threshold'],
  [{ storeTypeScope: 'open_market' }, 'Select an open market'],
  [{ maxDiscountPercent: 'ten' }, 'percentage'],
  [{ defaultCreditLimit: '12.345' }, 'credit limit of 0 or more'],
  [{ phone: ' ' }, 'contact phone'],
] as [Partial<OutletForm>, string][])('refuses %j, and saves nothing of it', async (form, message) => {
  await (await openTill(server(), 'office', owner))(async () => {
    const before = await load();
    await expect(save(before, { ...form, displayName: 'Never' })).rejects.toThrow(message);
    expect(await load()).toEqual(before);
  });
});

it('asks before e-VAT goes off while documents wait, and has changed nothing until then', async () => {
  await (await openTill(server(), 'office', owner))(async () => {
    await save(await load(), { taxIncluded: true });
    server().store.change({}, (write) =>
      write.put('fiscal_events', { id: 'waits', store_id: storeId, status: 'failed' }),
    );
    const before = await load();
    const refused = await save(before, { taxIncluded: false, displayName: 'Other' }).catch((error) => error);
    expect(refused).toBeInstanceOf(FiscalPendingDisableError);
    expect(refused).toMatchObject({ pending: 1 });
    expect(await load()).toEqual(before);
  });
});

it('takes the sales of a closing outlet that come late, refuses the next one, and sells again when it stays', async () => {
  const till = await openTill(server(), 'till');
  const office = await openTill(server(), 'office', owner);
  const sale = await till(() => sell(cocoaFor(2000, 'cash')));
  expect(server().store.get('sales', sale)).toBeUndefined();
  const typed = { typedStoreName: ' tiny shop', reason: 'The lease has ended' };
  await office(async () => {
    await expect(requestCloseOutlet(storeId, { ...typed, reason: 'No', removeBy: '2099-01-01' })).rejects.toThrow();
    expect(await requestCloseOutlet(storeId, { ...typed, removeBy: '2099-01-01' })).toMatchObject({
      status: 'closing',
    });
  });
  await till(async () => {
    await runSyncCycle('manual');
    expect(server().store.get('sales', sale)).toMatchObject({ total_cents: 2000 });
    await expect(sell(cocoaFor(2000, 'cash'))).rejects.toThrow('closing');
    await expect(requestCloseOutlet(storeId, { ...typed, removeBy: '2099-01-01' })).rejects.toMatchObject({
      statusCode: 403,
    });
  });
  await office(() => cancelCloseOutlet(storeId, typed));
  await till(async () => {
    await runSyncCycle('manual');
    expect(await sell(cocoaFor(2000, 'cash'))).toBeTruthy();
  });
});
