/*
 * A desk and a phone share one server. The desk lends a customer to a second rep, ends that, and
 * then hands the customer over for good, while the phone learns of each step only when it syncs.
 * In between the phone edits the same customer, and both that edit and the new owner must survive.
 */
import { expect, it } from 'vitest';
import { customerService } from '@/services/customers';
import { updateCustomer } from '@/services/customers/update';
import { withOpenTill } from '@/services/sales/testing';
import { applyAssignmentCovers, applyAssignmentTransfers, listAssignmentCovers } from '@/services/session/rep-books';
import { endAssignmentCover } from '@/services/session/rep-books/assignment';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { joinTeam } from '../server/books/outlets';
import { TINY } from '../server/testing';
import { openTill } from './tills';
import { touched } from './touched';

const server = withOpenTill();
const { storeId, customerId, cashier, rep } = TINY;
const sync = () => runSyncCycle('manual');
/**
 * Asks the device it runs on, so the answer is as old as that device's last sync.
 */
const bookOf = async (viewerUserId: string) =>
  (await customerService.getCustomersByStore({ store_id: storeId, ownerBook: 'book', viewerUserId })).customers.map(
    ({ id }) => id,
  );

it('a cover, its end and a transfer reach a till that was selling meanwhile, and take nothing it wrote', async () => {
  const { store } = server();
  store.change({}, (write) => {
    write.put('store_members', { id: cashier.memberId, role: 'manager' });
    // A copy of the first rep; the id, username and phone are changed to make it another user.
    write.put('users', { ...store.get('users', rep.id), id: 'u-mansa', username: 'mansa', phone: '+233240000044' });
    joinTeam(write, { storeId, userId: 'u-mansa', role: 'agent', invitedBy: TINY.owner.id });
    write.put('customers', { id: customerId, primary_owner_id: rep.id });
  });
  const desk = await openTill(server(), 'desk');
  const phone = await openTill(server(), 'phone');

  const one = { storeId, customerIds: [customerId] };
  await desk(() => applyAssignmentCovers({ ...one, repUserId: 'u-mansa' }));
  await phone(async () => {
    // The cover exists on the server by now, but the phone hasn't heard of it.
    expect(await bookOf('u-mansa')).toEqual([]);
    await sync();
    // A cover adds a book and takes none away: both reps see the customer.
    expect([await bookOf(rep.id), await bookOf('u-mansa')]).toEqual([[customerId], [customerId]]);
  });
  await desk(async () => {
    const [cover] = await listAssignmentCovers(storeId);
    await endAssignmentCover({ storeId, customerId, coverId: cover?.coverId ?? '' });
  });
  await phone(async () => {
    await sync();
    expect(await bookOf('u-mansa')).toEqual([]);
    // Left unsent on purpose, so that the transfer meets a change that is still waiting.
    await updateCustomer(customerId, touched({ town: 'Osu' }));
  });
  await desk(() => applyAssignmentTransfers({ ...one, toOwnerId: 'u-mansa' }));
  await phone(async () => {
    await sync();
    await sync();
    // Nothing may stay stuck in the queue; last_error would show why in the failed comparison.
    expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
    expect([await bookOf(rep.id), await bookOf('u-mansa')]).toEqual([[], [customerId]]);
  });
  expect(store.get('customers', customerId)).toMatchObject({ town: 'Osu', primary_owner_id: 'u-mansa' });
});
