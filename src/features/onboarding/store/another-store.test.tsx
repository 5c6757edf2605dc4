// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { StoreConfirmationScreen } from './AnotherStore';

const router = vi.hoisted(() => ({ replace: vi.fn(), canGoBack: () => false }));

vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/x', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => router, router, Redirect: () => null },
}));

withSignedInCashier();

it('an owner who adds a store can have it sell what the others sell', () => {
  useAuthStore.setState({ currentStoreId: null });
  renderOnDevice(<StoreConfirmationScreen />);
  fireEvent.click(screen.getByRole('button', { name: /same products/ }));
  expect(router.replace).toHaveBeenCalledWith('/merchant/outlets/create');
});

it('who works at the open outlet of somebody else isn’t led to add one there', async () => {
  renderOnDevice(<StoreConfirmationScreen />);
  await waitFor(() => expect(screen.queryByRole('button', { name: /same products/ })).toBeNull());
  expect(screen.getByRole('button', { name: 'Create another store' })).toBeTruthy();
});
