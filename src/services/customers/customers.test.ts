/*
 * Runs the customer service against a local database and a test server, mostly by changing one
 * side, syncing and comparing both. Each test starts with a manager signed in and the store
 * freshly downloaded. The helpers differ in where they write: one goes through the service with
 * its checks, one straight into the local table, and one into the server's store, which the device
 * learns of only by syncing or asking.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { decideAddCustomerProfilePrompt } from '@/lib/customers/add-customer';
import type { CreateCustomerInput } from '@/lib/customers/customer';
import type { OwnerBookScope } from '@/lib/customers/owner-book';
import { DUPLICATE_PHONE_MESSAGE } from '@/lib/customers/phone';
import { newId } from '@/lib/ids';
import { giveJob, sync } from '@/services/receivables/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { followEarlierNumbers } from '../../../server/books/customers/profiles';
import { postCredit } from '../../../server/books/money/credit';
import { TINY } from '../../../server/testing';
import { touched } from '../../../test/touched';
import { customerService as customers } from '.';
import { listBuyerInstitutions } from './institution-desk';
import { fetchInstitutions } from './institutions';

const { storeId, customerId, walkInId, cashier } = TINY;
const server = withSignedInCashier();

// A manager is the default here; the claim test switches to an agent, because a manager's claim is
// refused.
beforeEach(async () => {
  giveJob(server(), 'manager');
  await storeService.downloadAndBootstrapStore(storeId);
});

const add = (fields: Partial<CreateCustomerInput>) =>
  customers.createCustomer({ store_id: storeId, name: 'Yaa', ...fields });
/**
 * Skips the checks of createCustomer, so tests can set up look-alikes, debts and deleted rows that
 * the service would not create itself.
 */
const stored = (id: string, fields = {}) => insertRow('customers', { id, store_id: storeId, name: id, ...fields });
const onServer = (fields: Record<string, string | boolean | null>) =>
  server().store.change({}, (write) => write.put('customers', { store_id: storeId, is_active: true, ...fields }));

/**
 * Selecting last_error makes a failed run show which entity was stuck and why, instead of only a
 * wrong count.
 */
async function syncAll() {
  await sync();
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
}

describe('adding and changing', () => {
  it('reaches the server and comes back the same, with a limit that holds', async () => {
    // Both spellings are the same number. They may stand side by side because one belongs to a
    // person and the other to a business.
    const person = await add({ phone: '024 555 0101', town: 'Tema', credit_limit_cents: 8000 });
    const shop = await add({ name: 'Yaa Stores', phone: '0245550101', kind: 'business', credit_limit_cents: 500 });
    // One cent over the limit of 500 is enough for a warning, and the limit holds before anything
    // was synced.
    expect(await customers.businessCreditVerdict(shop.id, storeId, 501)).toMatchObject({ action: 'warn' });
    expect(await customers.businessCreditVerdict(person.id, storeId, 8001)).toMatchObject({ limitCents: 8000 });
    await syncAll();
    expect(await customers.getCustomerById(person.id)).toMatchObject({ phone: '+233245550101', town: 'Tema' });
    // The limit itself is still allowed: 8000 passes and 8001 doesn't.
    expect(await customers.businessCreditVerdict(person.id, storeId, 8000)).toEqual({ action: 'allow' });
    expect(await customers.businessCreditVerdict(person.id, storeId, 8001)).toMatchObject({ limitCents: 8000 });
    expect(await readRow('customer_profiles', `id = '${shop.profile_id}'`)).toMatchObject({
      phone_key: 'GH:245550101',
    });
    // The number is found without its leading zero too, once for each kind.
    expect((await customers.findOutletPhoneLabels(storeId, '245550101')).map(({ kind }) => kind)).toEqual([
      'person',
      'business',
    ]);

    // An emptied town arrives on the server as null, and a limit set to null is lifted, which is
    // why 8001 is allowed further down.
    await customers.updateCustomer(person.id, touched({ town: '', notes: 'Fridays', credit_limit_cents: null }));
    await customers.deleteCustomer(shop.id);
    await syncAll();
    expect(server().store.get('customers', person.id)).toMatchObject({ name: 'Yaa', town: null, notes: 'Fridays' });
    // The server keeps the deleted row and marks it with deleted_at.
    expect(server().store.get('customers', shop.id)?.deleted_at).toBeTruthy();
    expect(await customers.businessCreditVerdict(person.id, storeId, 8001)).toEqual({ action: 'allow' });
    expect(await customers.findPersonProfileForOutlet(storeId, '0209999999')).toMatchObject({
      merchantId: TINY.merchantId,
    });
  });

  it('keeps a limit that is given later before the first sync, and leaves a number to whoever has it next', async () => {
    // Ama starts without a limit and so without a profile id. The limit given next needs a profile
    // although the customer herself hasn't been uploaded yet.
    const ama = await add({ name: 'Ama', phone: '0245550101' });
    await customers.updateCustomer(ama.id, touched({ credit_limit_cents: 700 }));
    expect(await customers.businessCreditVerdict(ama.id, storeId, 701)).toMatchObject({ limitCents: 700 });
    await syncAll();
    // Creation and later limit must end in one profile for the number, not in two.
    expect(server().store.having('customer_profiles', 'phone_key', 'GH:245550101')).toHaveLength(1);

    await customers.updateCustomer(ama.id, touched({ phone: '0245550102' }));
    await syncAll();
    // Once Ama has moved to another number, her old one must no longer lead to her profile, so
    // there is nothing to prompt about.
    const known = await customers.findPersonProfileForOutlet(storeId, '0245550101');
    expect(decideAddCustomerProfilePrompt({ ...known, partyType: 'person' })).toMatchObject({ action: 'skip' });
    const { store } = server();
    // Puts the profile back on the old number by hand, to show that followEarlierNumbers moves it
    // to the number its customer has now.
    const profile = { id: String(store.get('customers', ama.id)?.profile_id) };
    store.change({}, (write) => write.put('customer_profiles', { ...profile, phone_key: 'GH:245550101' }));
    followEarlierNumbers(store);
    expect(store.get('customer_profiles', profile.id)).toMatchObject({ phone_key: 'GH:245550102' });
    // Kofi takes over Ama's old number and gets a limit. Sharing her profile would mix the credit
    // of two people, hence the check for a different id.
    const kofi = await add({ name: 'Kofi', phone: '0245550101', credit_limit_cents: 900 });
    await syncAll();
    expect(store.get('customers', kofi.id)?.profile_id).not.toBe(profile.id);
  });

  it('edits each of two who look alike and switches one off, but makes no second again', async () => {
    // Two active customers with the same name and no contact data, which only a direct insert can
    // produce.
    for (const id of ['one', 'two']) await stored(id, { name: 'Abena', is_active: 1 });
    expect(await customers.updateCustomer('one', touched({ town: 'Tema' }))).toMatchObject({ town: 'Tema' });
    expect(await customers.updateCustomer('one', touched({ is_active: false }))).toMatchObject({ is_active: 0 });
    // Switching back on counts like adding: the other Abena is still active, so this one would
    // become a duplicate again. The town edit above made nobody new and passed.
    await expect(customers.updateCustomer('one', touched({ is_active: true }))).rejects.toThrow('already exists');
    await expect(add({ name: 'Abena' })).rejects.toThrow('already exists');
  });

  it('knows from another outlet whose number was kept with its 0', async () => {
    const abroad = { id: 'p1', merchant_id: TINY.merchantId, kind: 'person', display_name: 'Awa' };
    // This key holds the whole number with the 0 after the country code, unlike the GH keys above.
    // The lookup has to find it from a spaced spelling.
    await insertRow('customer_profiles', { ...abroad, phone_key: '+2250708998877' });
    const known = await customers.findPersonProfileForOutlet(storeId, '+225 07 08 99 88 77');
    expect(decideAddCustomerProfilePrompt({ ...known, partyType: 'person' })).toMatchObject({ action: 'prompt' });
  });

  it('refuses a second customer like the first, also on a second tap', async () => {
    // Both calls start before either has finished, and the two spellings come to one number. Which
    // tap wins doesn't matter, so the statuses are sorted before they are compared.
    const taps = await Promise.allSettled([add({ phone: '0245550101' }), add({ phone: '+2330245550101' })]);
    expect(taps.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
    await add({ email: 'yaa@example.com' });
    // Addresses that differ only in case count as the same.
    await expect(add({ email: 'YAA@example.com' })).rejects.toThrow('email address already exists');
    await add({});
    // With neither phone nor email the name decides, again regardless of case.
    await expect(add({ name: 'yaa' })).rejects.toThrow('no contact info already exists');
    await expect(add({ party_type: 'institution' })).rejects.toThrow('require an institution');
  });

  it('asks the server about a number; without its answer an edit goes on and a new customer waits', async () => {
    // Only the server knows this customer, so the refusals below can't come from the local
    // duplicate check.
    onServer({ id: newId(), name: 'Of another till', phone: '+233245550102' });
    await expect(add({ phone: '0245550102' })).rejects.toThrow(DUPLICATE_PHONE_MESSAGE);
    await expect(customers.updateCustomer(customerId, touched({ phone: '0245550102' }))).rejects.toThrow(
      DUPLICATE_PHONE_MESSAGE,
    );
    // With status 500 the server was reached but gave no verdict. A new customer is refused then,
    // while the edit of an existing one goes through.
    server().faults.always('/sync/customers/check-phone', { kind: 'status', status: 500 });
    await expect(add({ phone: '0245550103' })).rejects.toThrow('Unable to verify phone uniqueness');
    await customers.updateCustomer(customerId, touched({ phone: '+233245550103' }));
    // Some network's page says as little as no line.
    server().faults.clear();
    // An answer that isn't JSON didn't come from the server, so the customer is added as if
    // offline.
    server().faults.always('/sync/customers/check-phone', { kind: 'not-json', status: 403 });
    await add({ phone: '0245550104' });
  });

  it('deletes neither the walk-in customer nor somebody who owes', async () => {
    // A single cent of debt is enough to block the deletion.
    await stored('debtor', { credit_balance_cents: 1 });
    await expect(customers.deleteCustomer('debtor')).rejects.toThrow('still owes money');
    await expect(customers.deleteCustomer(walkInId)).rejects.toThrow('Cannot delete the default customer');
  });

  it('finds a number among 10,000 customers within 50 ms, however it was stored', async () => {
    // The numbers run from +233551000000 in steps of 37, so none of them equals the number
    // searched for.
    const rows = Array.from({ length: 10_000 }, (_, n) => [`c${n}`, storeId, `+23355${1_000_000 + n * 37}`]);
    await withDbTransaction((db) =>
      db.runRowsAsync('INSERT INTO customers (id, store_id, phone) VALUES (?, ?, ?)', rows),
    );
    // The only match is stored with a dash and blanks, so comparing the stored text as it stands
    // would miss it.
    await stored('spaced', { phone: '024-555 01 04' });
    const times = [];
    // Takes the best of five runs, so that one slowed by something else doesn't fail the test.
    // cpuUsage counts microseconds, hence the division by 1000.
    for (let run = 0; run < 5; run++) {
      const start = process.cpuUsage();
      expect(await customers.checkDuplicatePhone(storeId, '+233245550104')).toBe(true);
      times.push(process.cpuUsage(start).user / 1000);
    }
    expect(Math.min(...times)).toBeLessThan(50);
  });
});

it('moves a pin along one axis, and loses a town that a colleague has emptied', async () => {
  const { id } = await add({ town: 'Tema', latitude: 5.6, longitude: -0.1 });
  // Only the latitude is sent as changed. The longitude must survive on the server instead of
  // being cleared along with it.
  await customers.updateCustomer(id, touched({ latitude: 5.7 }));
  await syncAll();
  expect(server().store.get('customers', id)).toMatchObject({ latitude: 5.7, longitude: -0.1 });
  // The town is emptied on the server alone, and the sync must bring that null here rather than
  // keep 'Tema'.
  await onServer({ id, town: null });
  await syncAll();
  expect(await customers.getCustomerById(id)).toMatchObject({ town: null, latitude: 5.7, longitude: -0.1 });
});

describe('the directory', () => {
  const ids = async (asked: object) =>
    (await customers.getCustomersByStore({ store_id: storeId, ...asked })).customers.map(({ id }) => id);

  it('finds, filters, adds up and exports', async () => {
    // The leading equals sign and the quotes are there for the CSV export at the end of this test.
    await stored('a', { name: '=Abena "A"', phone: '+233245550105', credit_balance_cents: 500, created_at: 'then' });
    await stored('b', { credit_balance_cents: -1250 });
    await stored('off', { credit_balance_cents: 300, is_active: 0 });
    await stored('off-too', { is_active: 0, phone: '+233245550106' });
    await stored('deleted', { is_active: 0, deleted_at: 'then' });
    await stored('hospital', { party_type: 'institution', institution_id: 'ridge', is_active: 1, name: 'Stores' });
    await insertRow('institutions', { id: 'ridge', name: 'Ridge Hospital' });
    // The customer is called 'Stores'; it is found by the name of its institution.
    expect(await ids({ query: 'ridge' })).toEqual(['hospital']);
    expect(await customers.findOutletPhoneLabels(storeId, '0245550106')).toMatchObject([{ isSwitchedOff: true }]);
    expect(await ids({ query: '024 555 0105' })).toEqual(['a']);
    expect(await customers.quickSearch(storeId, '0245550105')).toMatchObject([{ id: 'a' }]);
    expect(await customers.searchOutletPersonOwners(storeId, '0245550')).toMatchObject([{ customer_id: 'a' }]);
    // 'off-too' owes nothing and is listed all the same. 'deleted' is left out because a deleted
    // customer stays only while owing.
    expect(await ids({ creditFilter: 'switched_off_owing' })).toEqual(['off', 'off-too']);
    // The five are the walk-in customer, the store's own customer, 'a', 'b' and 'hospital'. The
    // sums cover all five although the page holds one: 'a' owes 500 and 'b' has 1250 in credit.
    expect(await customers.getCustomersByStore({ store_id: storeId, limit: 1 })).toMatchObject({
      customers: [{ id: walkInId }],
      totalCount: 5,
      hasMore: true,
      balanceSummary: { owingCount: 1, dueCents: 500, creditCents: 1250 },
    });
    // The total of 800 is 500 from 'a' and 300 from 'off', while only the active 'a' is counted as
    // a customer with credit.
    expect(await customers.getCustomerDirectoryStats(storeId)).toEqual({
      customersWithCredit: 1,
      switchedOffCount: 2,
      totalOutstandingCredit: 800,
    });
    const lines = (await customers.exportCustomersCsv(storeId)).split('\n');
    // The apostrophe keeps a spreadsheet from running the name as a formula, and inner quotes are
    // doubled. The 500 cents appear as 5.00.
    expect(lines).toContain(`"'=Abena ""A""",+233245550105,,"",0.00,5.00,0,,Active,"",then`);
    expect(lines).toContain('"b",,,"",0.00,-12.50,0,,Active,"",');
  });

  it.each<[OwnerBookScope, string[]]>([
    [{ ownerBook: 'mine' }, ['mine']],
    [{ ownerBook: 'book' }, ['covered', 'mine', 'pool']],
    [{ ownerBook: 'covering' }, ['covered', 'pool']],
    [{ ownerBook: 'covering', coveringOwnerId: null }, ['pool']],
    [{ ownerBook: 'unclaimed' }, [customerId, 'pool']],
    [{ ownerBook: 'covering_scopes', coveringScopeKeys: ['mine', 'covering:other'] }, ['covered', 'mine']],
  ])('narrows to %j', async (scope, expected) => {
    // The viewer is 'rep'. 'covered' and 'ended' both belong to somebody else, but the cover for
    // 'ended' has an end date, and so it appears in none of the expected lists.
    const owners = { mine: 'rep', covered: 'other', ended: 'other', pool: null };
    for (const [id, owner] of Object.entries(owners)) {
      await stored(id, { primary_owner_id: owner });
      const cover = { id, customer_id: id, rep_user_id: 'rep', ends_at: id === 'ended' ? 'then' : null };
      if (id !== 'mine') await insertRow('customer_service_covers', cover);
    }
    expect(await ids({ ...scope, viewerUserId: 'rep' })).toEqual(expected);
  });
});

it('merges two walk-in customers, here and on the server, with all that names them', async () => {
  const { store } = server();
  const twin = newId();
  onServer({ id: twin, name: 'Walk-in Customer', is_default: true });
  const of = { store_id: storeId, customer_id: twin };
  // The debt is posted to the twin, so the merge has to carry over a balance as well as rows.
  store.change({}, (write) => postCredit(write, store, { id: newId(), ...of, type: 'debit', amount_cents: 300 }));
  await sync();
  await insertRow('payment_allocations', { id: 'share', ...of });

  const kept = await customers.getOrCreateDefaultCustomer(storeId);
  await syncAll();
  expect(await customers.getOrCreateDefaultCustomer(storeId)).toMatchObject({ id: kept.id, credit_balance_cents: 300 });
  // UNION drops repeats, so a single row proves that both tables name the kept customer and nobody
  // else.
  expect(
    await readRows('SELECT customer_id FROM credit_transactions UNION SELECT customer_id FROM payment_allocations'),
  ).toEqual([{ customer_id: kept.id }]);
  const live = store.ofOutlet('customers', storeId).filter((row) => row.is_default);
  expect(live).toMatchObject([{ id: kept.id, credit_balance_cents: 300 }]);
});

it("makes one walk-in customer for two who ask, which then becomes the server's", async () => {
  // Without a local walk-in customer both calls would each have a reason to make one.
  await withDbTransaction((db) => db.runAsync('DELETE FROM customers WHERE is_default = 1'));
  const [first, second] = await Promise.all([1, 2].map(() => customers.getOrCreateDefaultCustomer(storeId)));
  expect(first?.id).toBe(second?.id);
  await syncAll();
  // The customer made here gives way to the one the server already had.
  expect((await customers.getOrCreateDefaultCustomer(storeId)).id).toBe(walkInId);
});

it('gives a customer of the pool to the rep who asks first', async () => {
  await expect(customers.claimCustomer(storeId, customerId)).rejects.toMatchObject({ kind: 'forbidden' });
  giveJob(server(), 'agent');
  expect(await customers.claimCustomer(storeId, customerId)).toMatchObject({ primary_owner_id: cashier.id });
  await syncAll();
  // The owner changes only on the server, so the device still believes the customer is its own and
  // learns of the conflict from the refusal.
  onServer({ id: customerId, primary_owner_id: TINY.rep.id });
  await expect(customers.claimCustomer(storeId, customerId)).rejects.toMatchObject({ kind: 'already_claimed' });
  await expect(customers.claimCustomer(storeId, newId())).rejects.toMatchObject({ kind: 'not_found' });
});

it('finds a hundredth and first institution', async () => {
  server().store.change({}, (write) => {
    // Counts from 0 to 100 inclusive, which makes 101; a list cut off at a hundred would show.
    for (let at = 0; at <= 100; at++)
      write.put('institutions', { id: `${at}`, store_id: storeId, name: `School ${at}` });
  });
  expect(await fetchInstitutions(storeId)).toHaveLength(101);
  expect(await listBuyerInstitutions(storeId)).toHaveLength(101);
});
