import { describe, expect, it } from 'vitest';
import { computeDayClose } from '@/lib/reports/day-close/totals';
import { listCommercialSales } from '@/services/reports/commercial-sales';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../server/testing';
import { WORKED_DAY, workTheDay } from './worked-day';

const { storeId } = TINY;
const server = withOpenTill();

describe.each(['unsent', 'synced'])('the day worked out by hand, %s', (state) => {
  it('gives its figures', async () => {
    const { today } = await workTheDay(server());
    if (state === 'synced') for (const _ of [1, 2]) await runSyncCycle('manual');
    const sales = await listCommercialSales({ storeId, startBusinessDate: today, endBusinessDate: today });
    const { grossCents, returnCents, netCents, basketCents, creditExtendedCents, receivedCents, tender } = WORKED_DAY;
    expect(computeDayClose({ sales, businessDates: [today] })).toMatchObject({
      ...{ grossCents, returnCents, netCents, basketCents, creditExtendedCents, receivedCents, tender },
      taxCents: WORKED_DAY.tax.netCents,
      txCount: WORKED_DAY.tickets,
    });
  });
});
