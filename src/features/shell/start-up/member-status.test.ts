/*
 * Checks what happens when the server reports a cashier as suspended at the open outlet: unsent
 * sales go up first, then the session ends and a message names the outlet. It also checks that a
 * change of user during the check leaves the new session alone. Alerts are collected in `alerts`
 * and the sync is a stub.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { checkMemberStatus } from './member-status';

const { cashier, owner, storeId } = TINY;
const server = withSignedInCashier();
const alerts: (SheetRequest | null)[] = [];
registerActionSheet((request) => alerts.push(request));
afterEach(() => {
  alerts.length = 0;
});

/**
 * Must run before the check, which reads the open outlet from the auth store as its first step.
 */
function suspendAtOpenOutlet(): void {
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny Shop', is_active: true } });
  const { store } = server();
  const member = store.all('store_members').find(({ user_id }) => user_id === cashier.id);
  store.change({}, (write) => write.put('store_members', { id: String(member?.id), status: 'suspended' }));
}

it('sends what they had sold before it signs out whoever was suspended, and says why', async () => {
  const sync = vi.fn(async () => {
    // Looked at from inside the sync, because afterwards the session has ended in either order.
    expect(useAuthStore.getState().isAuthenticated).toBe(true);
    return resultWithoutWork('manual', { status: 'success' });
  });
  installSyncEngine(sync);
  suspendAtOpenOutlet();
  await checkMemberStatus();
  expect(sync).toHaveBeenCalledOnce();
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
  expect(alerts).toMatchObject([{ title: 'Account Suspended', message: expect.stringContaining('Tiny Shop') }]);
});

// The two cases hit the two places where the check looks again at who is signed in: after the
// server's answer and after the sync.
it.each(['the answer comes', 'their sales go up'])('leaves whoever took over the till alone while %s', async (when) => {
  const takeOver = () =>
    useAuthStore.setState({ user: { id: owner.id, username: 'ama', phone: owner.phone, role: 'owner' } });
  installSyncEngine(async () => {
    takeOver();
    return resultWithoutWork('manual', { status: 'success' });
  });
  suspendAtOpenOutlet();
  const check = checkMemberStatus();
  // The check has already noted the cashier by now, since it runs up to its first await before it
  // returns its promise.
  if (when === 'the answer comes') takeOver();
  await check;
  expect(useAuthStore.getState().isAuthenticated).toBe(true);
  expect(alerts).toEqual([]);
});
