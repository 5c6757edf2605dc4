// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import type { MarketplaceCampaign } from '@/lib/promotions/campaigns';
import { mirrorProductActive } from '@/services/catalog/product-active';
import { listCampaignProducts, optInProduct } from '@/services/catalog/promotions';
import { withOpenTill } from '@/services/sales/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { CampaignDetail } from './CampaignDetail';

const server = withOpenTill();
const { storeId, products } = TINY;
const [cocoa] = products;

it('a product that is no longer on sale can be taken out of its campaign, and nothing else', async () => {
  const campaign: MarketplaceCampaign = {
    ...{ id: 'flash', title: 'Flash', type: 'flash', is_active: true },
    ...{ start_date: '2020-01-01T00:00:00Z', end_date: '2099-01-01T00:00:00Z' },
    ...{ min_discount_percentage: 5, max_discount_percentage: 50 },
  };
  server().store.change({}, (write) => write.put('marketplace_campaigns', { ...campaign }));
  await optInProduct({ storeId, campaignId: 'flash', productId: cocoa.id, priceCents: cocoa.price, discount: 10 });
  await mirrorProductActive(cocoa.id, false);
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Shop', is_active: true } });

  renderOnDevice(<CampaignDetail storeId={storeId} campaign={campaign} isOnline hasTable={false} />);
  fireEvent.click(await screen.findByRole('button', { name: 'Opted in (1)' }));
  await screen.findByText('Not on sale here');
  expect(screen.queryByRole('checkbox')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Remove' }));
  await vi.waitFor(async () =>
    expect((await listCampaignProducts(storeId, 'flash')).filter(({ subscription }) => subscription)).toEqual([]),
  );
});
