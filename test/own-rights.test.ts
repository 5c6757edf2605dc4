/*
 * Runs a till against a test server and checks that its cached rights follow a role pair of
 * changes made elsewhere: the owner gives the cashier a pack that allows voiding, then swaps the
 * pack's contents. A sync after each change must bring the till's copy up to date.
 */
import { expect, it, vi } from 'vitest';
import { peekCachedPermissionsSync, renewRightsWithMembership } from '@/services/access/permissions';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';

const server = withOpenTill();
const { storeId, merchantId, cashier } = TINY;

it('a till knows what a new role pack allows as soon as it has synced', async () => {
  const stop = renewRightsWithMembership();
  const owner = await signIn(server(), TINY.owner);
  const body = { name: 'Counter lead', role_ids: ['returns'] };
  const { pack } = await owner.post(`/merchants/${merchantId}/role-packs`, body);
  const mayVoid = () => peekCachedPermissionsSync(storeId, cashier.id)?.permissions.includes('sales:void');

  await owner.patch(`/stores/${storeId}/staff/${cashier.memberId}/role`, { role: 'cashier', pack_ids: [pack.id] });
  await runSyncCycle('manual');
  // Polled, because the end of a cycle doesn't promise that the renewed rights are in the cache
  // yet.
  await vi.waitFor(() => expect(mayVoid()).toBe(true));
  // The new list replaces the old one: without 'returns' the right to void must go, though the
  // cashier still has the pack.
  await owner.put(`/merchants/${merchantId}/role-packs/${pack.id}/items`, { role_ids: ['discounts'] });
  await runSyncCycle('manual');
  await vi.waitFor(() => expect(mayVoid()).toBe(false));
  stop();
});
