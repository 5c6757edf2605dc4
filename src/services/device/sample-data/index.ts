/*
 * Gathers the sample-data functions into one service and adds the questions a screen asks about
 * them. The status combines two marks in store_settings with a count of the sample rows left, and
 * the button rule is worked out from that status.
 */
import { withLocalDb } from '@/db';
import { clearDemoData, ensureDefaultCustomer } from './clear';
import { readSampleIds } from './sample-rows';
import { seedDemoData } from './seed';

function getDemoDataStatus(storeId: string) {
  return withLocalDb(async (db) => {
    const marks = await db.getFirstAsync<{ demo_data_seeded_at: string | null; demo_data_cleared: number | null }>(
      'SELECT demo_data_seeded_at, demo_data_cleared FROM store_settings WHERE store_id = ?',
      [storeId],
    );
    // A store without a settings row, or with an empty mark, counts as never seeded.
    const seededAt = marks?.demo_data_seeded_at || null;
    const { products, customers, categories } = await readSampleIds(db, storeId);
    return {
      hasBeenSeeded: seededAt !== null,
      seededAt,
      hasBeenCleared: marks?.demo_data_cleared === 1,
      demoProductCount: products.length,
      demoCustomerCount: customers.length,
      demoCategoryCount: categories.length,
    };
  });
}

/**
 * Needs all three: seeded, not cleared since, and something left. With 0 products, 1 customer and
 * 0 categories the sum is 1, so the button still shows. Sales are not counted.
 */
async function shouldShowClearDemoButton(storeId: string): Promise<boolean> {
  const { hasBeenSeeded, hasBeenCleared, ...left } = await getDemoDataStatus(storeId);
  return (
    hasBeenSeeded && !hasBeenCleared && left.demoProductCount + left.demoCustomerCount + left.demoCategoryCount > 0
  );
}

/** What a new outlet tries its till with, until it is cleared away. */
export const demoDataService = {
  seedDemoData,
  clearDemoData,
  getDemoDataStatus,
  shouldShowClearDemoButton,
  ensureDefaultCustomer,
};
