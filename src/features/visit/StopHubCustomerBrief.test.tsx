// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react';
import { it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { writeSalesSince } from '@/db/marks/sales-since';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../server/testing';
import { StopHubCustomerBrief } from './StopHubCustomerBrief';

const { storeId, customerId } = TINY;
withOpenTill();

it('says of a customer who may have bought before this phone had the sales that it lacks the older ones', async () => {
  const db = await getLocalDb();
  await writeSalesSince(db, storeId, new Date(Date.now() - 3 * 86_400_000).toISOString());
  const open = () =>
    renderOnDevice(<StopHubCustomerBrief storeId={storeId} customerId={customerId} currencyCode="GHS" />);
  open();
  await screen.findByText('No orders yet.');
  cleanup();
  await db.runAsync("UPDATE customers SET created_at = '2020-01-01T00:00:00.000Z'");
  open();
  await screen.findByText(/Older ones are missing here/);
});
