// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { loadCustomerPage } from '@/services/customers/page';
import { businessCreditVerdict } from '@/services/customers/profiles';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { DetailsTab } from './DetailsTab';

vi.mock('expo-router', () => ({ useSitemap: () => null, router: {} }));

const { storeId, customerId, cashier } = TINY;
withOpenTill();

it("names the limit that stops a sale, also where it is the outlet's", async () => {
  await (await getLocalDb()).runAsync(
    `INSERT INTO store_settings (store_id, default_credit_limit_cents) VALUES (?, 5000)
     ON CONFLICT (store_id) DO UPDATE SET default_credit_limit_cents = 5000`,
    [storeId],
  );
  expect(await businessCreditVerdict(customerId, storeId, 5001)).toMatchObject({ limitCents: 5000 });
  const page = await loadCustomerPage(storeId, customerId, cashier.id);
  if (typeof page === 'string') expect.unreachable();
  const { container } = renderOnDevice(<DetailsTab page={page} currency="GHS" />);
  expect(container.textContent).toContain("Credit limit₵50.00; the outlet's usual limit");
});
