import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { customerPhoneKey } from '@/lib/customers/phone';
import { fetchDepartments, fetchInstitutions } from '@/services/customers/institutions';
import { sync } from '@/services/receivables/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { forwardGeocodeAddress, reverseGeocodeCoordinates } from '@/services/settings/store-location';
import { insertRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { TINY } from '../../../../server/testing';
import { createCustomerForm } from './customer-form';
import type { Draft } from './draft';

const { storeId, cashier } = TINY;
const server = withSignedInCashier();
const CASHIER = { role: 'cashier', mayManageCredit: false };
const PHONE = '024 555 0101';

beforeEach(() => storeService.downloadAndBootstrapStore(storeId));

function formWith(typed: Partial<Draft>, isField = false) {
  const form = createCustomerForm({ storeId, userId: cashier.id, isField });
  form.draft.setState({ name: 'Yaa', phoneText: PHONE, ...typed });
  return form;
}

it.each<[Partial<Draft>, string]>([
  [{ phoneText: '024555' }, 'Phone number is required (min 7 digits)'],
  [{ phoneText: '0245550101024555' }, 'Phone number is too long (max 15 digits)'],
  [{ partyType: 'institution' }, 'Select a business client for institution customers'],
  [{ name: ' ' }, 'Customer name is required'],
])('refuses %j', async (typed, message) => {
  const form = formWith(typed);
  expect(await form.save(CASHIER)).toBeNull();
  const { phoneError, formError, isSaving } = form.draft.getState();
  expect([phoneError ?? formError, isSaving]).toEqual([message, false]);
});

it('saves one customer for two taps, with their employer, and a limit only from a manager', async () => {
  server().store.change({}, (write) => {
    write.put('institutions', { id: 'ridge', store_id: storeId, name: 'Ridge' });
    write.put('departments', { id: 'kitchen', store_id: storeId, institution_id: 'ridge', name: 'Kitchen' });
  });
  const [[institution], [department]] = [await fetchInstitutions(storeId), await fetchDepartments('ridge')];
  const form = formWith({ institution, department, creditLimitText: '900' });
  const [customer, second] = await Promise.all([form.save(CASHIER), form.save(CASHIER)]);
  expect(second).toBeNull();
  expect(customer).toMatchObject({ employer_institution_name: 'Ridge', department_name: 'Kitchen' });
  await sync();
  expect(server().store.get('customers', customer?.id ?? '')).toMatchObject({
    phone: '+233245550101',
    department_id: 'kitchen',
  });

  const limited = await formWith({ phoneText: '0245550102', creditLimitText: '900' }).save({
    role: 'manager',
    mayManageCredit: true,
  });
  const limitSent = async (id = '') =>
    readRows(`SELECT payload ->> 'credit_limit_cents' AS cents FROM sync_queue WHERE entity_id = '${id}'`);
  expect(await limitSent(customer?.id)).toEqual([{ cents: null }]);
  expect(await limitSent(limited?.id)).toEqual([{ cents: 90_000 }]);
});

it('names the holder of a number, lets their shop share it, and tells a taken e-mail from a taken number', async () => {
  const yaa = await formWith({ email: 'yaa@example.com' }).save(CASHIER);
  const again = formWith({});
  await again.identify({ phoneText: '+233245550101' });
  expect(again.draft.getState()).toMatchObject({
    phoneError: expect.stringContaining('phone number'),
    phoneMatches: [{ id: yaa?.id }],
  });
  expect(await again.save(CASHIER)).toBeNull();
  await again.identify({ partyType: 'business' });
  expect(await again.save(CASHIER)).toMatchObject({ party_type: 'business' });

  const namesake = formWith({ phoneText: '0245550103', email: 'yaa@example.com' });
  await namesake.save(CASHIER);
  expect(namesake.draft.getState().formError).toContain('email address');
});

it('asks before it links a customer of another outlet, and shows their name before it saves', async () => {
  const merchantId = server().store.get('stores', storeId)?.merchant_id ?? '';
  const profile = {
    merchant_id: merchantId,
    phone_key: customerPhoneKey(PHONE),
    kind: 'person',
    display_name: 'Yaa Asante',
  };
  await insertRow('customer_profiles', { id: 'known', ...profile });
  const answers = ['No', 'Add here'];
  onTestFinished(
    registerActionSheet((request) => {
      const answer = request && answers.shift();
      if (request)
        answerSheet(
          request,
          request.buttons.find(({ text }) => text === answer),
        );
    }),
  );
  const form = formWith({});
  await form.identify({ phoneText: PHONE });
  await form.identify({ phoneText: PHONE });
  expect(answers).toEqual(['Add here']);
  expect(await form.save(CASHIER)).toBeNull();
  expect(await form.save(CASHIER)).toMatchObject({ name: 'Yaa Asante', profile_id: 'known' });
});

it('wants a pin or a town from a sales rep on the road, and makes the customer theirs', async () => {
  const rep = { role: 'agent', mayManageCredit: true };
  const form = formWith({ address: ' ', salesRep: { userId: 'another', displayName: 'Esi' } }, true);
  await form.save(rep);
  expect(form.draft.getState().formError).toBe('Pin this customer location before saving.');

  const getCurrentPosition = vi
    .fn()
    .mockImplementationOnce((_found, failed) => failed({ code: 1 }))
    .mockImplementationOnce((found) => found({ coords: { latitude: 5.6037168, longitude: -0.1869644 } }));
  vi.stubGlobal('navigator', { onLine: true, geolocation: { getCurrentPosition } });
  onTestFinished(() => void vi.unstubAllGlobals());
  await form.capturePin(true);
  expect(form.draft.getState().formError).toBe('Allow location access so you can pin this customer.');
  await form.capturePin(true);
  expect(await form.save(rep)).toMatchObject({
    latitude: 5.603717,
    longitude: -0.186964,
    primary_owner_id: cashier.id,
  });
});

it('finds a place by its position and by its address, or nothing', async () => {
  expect(await reverseGeocodeCoordinates(6.69, -1.62)).toMatchObject({
    isoCountryCode: 'GH',
    city: 'Kumasi',
    street: null,
  });
  expect(await forwardGeocodeAddress('4 Castle Road', 'Cape Coast')).toEqual({ latitude: 5.1053, longitude: -1.2466 });
  server().faults.next('/geocoder/search', { kind: 'no-answer' });
  expect(await forwardGeocodeAddress('Kumasi')).toBeNull();
});
