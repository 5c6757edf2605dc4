// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { saveCachedPermissions } from '@/services/access/permissions';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { usePermission, useStorePermissions } from './use-permission';

const { cashier, storeId } = TINY;

withSignedInCashier();

it('draws what the user may do at the open outlet, and follows a change of either', async () => {
  const { result } = renderHook(() => usePermission());
  // The very first render must already report loading with no role, since the access arrives
  // later.
  expect(result.current).toMatchObject({ loading: true, role: null });
  await waitFor(() => expect(result.current).toMatchObject({ loading: false, role: 'cashier' }));

  // Saved for the same outlet and user that the mounted hook follows, so the new right must show
  // without rendering the hook again by hand.
  const grant = { role: 'manager', fullAccess: false, permissions: ['sales:void'], orgRole: null };
  await act(() => saveCachedPermissions(storeId, cashier.id, { ...grant, fetchedAt: new Date().toISOString() }));
  expect(result.current.can('sales', 'void')).toBe(true);

  // Checked straight after the switch, without waiting: the manager's right at the first outlet
  // must not carry over while the second is still loading.
  act(() => useAuthStore.setState({ currentStoreId: 'second' }));
  expect(result.current).toMatchObject({ loading: true, role: null });
  expect(result.current.can('sales', 'void')).toBe(false);
});

it('tells inventory screens what they may offer', async () => {
  const { result } = renderHook(() => useStorePermissions());
  // `isReadOnlyInventoryUser` is false for as long as loading lasts, so checking it earlier would
  // fail.
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect(result.current).toMatchObject({ isReadOnlyInventoryUser: true, hasExistingWarehouse: false });
});
