// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { StaffCashUpsScreen } from './StaffCashUpsScreen';

vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { dismissTo() {} } },
}));

withOpenTill();

it('calls every drawer counted only where nobody has cash, also among those who end no shift', async () => {
  useAuthStore.setState({ selectedStore: { id: TINY.storeId, name: 'Tiny', is_active: true } });
  const saleId = await sell(cocoaFor(154_189, 'cash'));
  await runSyncCycle('manual');
  const open = renderOnDevice(<StaffCashUpsScreen />);
  await screen.findByText('Not counted: no End shift');
  expect(screen.queryByText('Every drawer is counted.')).toBeNull();
  open.unmount();
  await voidTransaction(saleId);
  await runSyncCycle('manual');
  renderOnDevice(<StaffCashUpsScreen />);
  await screen.findByText('Every drawer is counted.');
});
