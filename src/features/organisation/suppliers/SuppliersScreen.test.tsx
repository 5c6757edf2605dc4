// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { createMerchantSupplier } from '@/services/catalog/business-api-service';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { MerchantSuppliersScreen } from './SuppliersScreen';

// Vitest hoists this mock above the imports, so TINY is read inside the hook, when the screen
// renders, and not while the factory runs.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/' },
  ...{ useLocalSearchParams: () => ({ merchantId: TINY.merchantId }), useIsFocused: () => true },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }) },
  ...{ useRouter: () => ({}), router: {} },
}));

const server = withOpenTill();

it('finds a supplier by the phone number as people write it', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'owner' }));
  // Both numbers are stored in international form, with neither spaces nor a leading 0.
  for (const [name, contact_phone] of [
    ['Tema Foods', '+233244123456'],
    ['Osu Mills', '+233201112223'],
  ] as const)
    await createMerchantSupplier(TINY.merchantId, { name, contact_phone });
  renderOnDevice(<MerchantSuppliersScreen />);
  // The other supplier has to be on screen first; otherwise its absence at the end would prove
  // nothing.
  await screen.findByText('Osu Mills');
  // 024 412 3456 matches +233244123456 only once the leading 0 gives way to the country code:
  // 244123456 is what both share.
  fireEvent.change(screen.getByPlaceholderText('Search by name or contact'), { target: { value: '024 412 3456' } });
  // The name may stand in both the list and the detail, so the test accepts several matches.
  expect(screen.queryAllByText('Tema Foods')).not.toHaveLength(0);
  expect(screen.queryAllByText('Osu Mills')).toHaveLength(0);
});
