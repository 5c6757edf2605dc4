import { beforeEach, expect, it } from 'vitest';
import { withLocalDb } from '@/db';
import { bookPriceKey } from '@/lib/pricing/partner-book';
import { giveJob, sync } from '@/services/receivables/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { TestClient } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { loadPartnerPriceBookForCustomer } from '../partner-pricing';
import {
  createPartner,
  createPartnerInvite,
  decidePartnerJoinRequest,
  listPartnerInvites,
  listPartnerJoinRequests,
  setPartnerOutletBook,
} from '.';
import { searchMerchantProfilesForPartner } from './search-members';

const { storeId, merchantId, catalogId, pieceId, products } = TINY;
const [cocoa] = products;
const server = withSignedInCashier();

beforeEach(async () => {
  giveJob(server(), 'manager');
  await storeService.downloadAndBootstrapStore(storeId);
});

it('sells to somebody who came by a link at the partner’s price, once the shop has approved them', async () => {
  server().store.change({}, (write) => {
    write.put('price_books', {
      id: 'halls',
      merchant_id: merchantId,
      catalog_id: catalogId,
      name: 'Halls',
      is_active: true,
    });
    write.put('outlet_price_books', { id: 'here', store_id: storeId, price_book_id: 'halls' });
    const unit = { price_book_id: 'halls', product_id: cocoa.id, uom_id: pieceId };
    write.put('price_book_sell_options', { ...unit, id: 'cocoa', sell_price_cents: 4000 });
  });
  const empty = { notes: null, notices: null, minimum_order_cents: 0 };
  const { id } = await createPartner(storeId, { ...empty, name: 'Korle Hall', kind: 'university' });
  await setPartnerOutletBook(storeId, id, 'halls');
  const invite = { partner_id: id, requires_approval: true, expires_in_days: 7, max_uses: 10, label: null };
  const { url } = await createPartnerInvite(storeId, invite);

  const visitor = new TestClient(server().url);
  const path = `/marketplace/partner-invites/${new URL(url).searchParams.get('invite')}`;
  await visitor.post(`${path}/code`, { phone: '0201112223' });
  const code = server().messages.at(-1)?.code;
  await visitor.post(`${path}/join`, { name: 'Efua Sam', phone: '0201112223', code });
  const [request] = await listPartnerJoinRequests(storeId);
  expect(request).toMatchObject({ name: 'Efua Sam', status: 'pending', customer_name: null });
  await decidePartnerJoinRequest(storeId, String(request?.id), 'approve');
  expect(await listPartnerInvites(storeId)).toMatchObject([{ use_count: 1, pending_requests: 0 }]);

  await sync();
  const [efua] = await searchMerchantProfilesForPartner(storeId, 'efua');
  const book = await withLocalDb((db) => loadPartnerPriceBookForCustomer(db, { storeId, customerId: efua?.id }));
  expect(book).toMatchObject({ partnerName: 'Korle Hall', prices: { [bookPriceKey(cocoa.id, pieceId)]: 4000 } });
});

it('finds who may become a member, by name or by their number however it is typed', async () => {
  const add = (id: string, fields: object) =>
    insertRow('customers', { id, store_id: storeId, name: id, is_active: 1, is_default: 0, ...fields });
  await insertRow('customer_profiles', { id: 'p', merchant_id: merchantId, phone_key: 'GH:245550101' });
  await add('Yaa 50%', { phone: '+233245550101', profile_id: 'p' });
  // Without a profile, as in an imported list.
  await add('Kofi', { phone: '+233244123456' });
  await add('Yaa Gone', { deleted_at: '2025-01-01' });
  await add('Yaa Asleep', { is_active: 0 });
  await add('Yaa Elsewhere', { store_id: 'other' });
  const find = async (query: string) =>
    (await searchMerchantProfilesForPartner(storeId, query)).map(({ display_name }) => display_name);
  expect(await find('yaa')).toEqual(['Yaa 50%']);
  expect(await find('0245550101')).toEqual(['Yaa 50%']);
  for (const typed of ['0244', '024 412', '0244123456']) expect(await find(typed)).toEqual(['Kofi']);
  expect(await find('0%')).toEqual(['Yaa 50%']);
  expect(await find('a_')).toEqual([]);
  expect(await find('walk-in')).toEqual([]);
  expect(await find('y')).toEqual([]);
});
