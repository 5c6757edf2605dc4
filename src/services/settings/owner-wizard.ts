import { withLocalDb } from '@/db';
import { onTurn } from '@/db/on-turn';
import { nowIso } from '@/lib/dates/time';

/** The owner has set this outlet up. Only this device knows: the mark spares them a second round here. */
export const ownerWizardService = {
  async isComplete(storeId: string): Promise<boolean> {
    const row = await withLocalDb((db) =>
      db.getFirstAsync<{ owner_wizard_completed_at: string | null }>(
        'SELECT owner_wizard_completed_at FROM store_settings WHERE store_id = ?',
        [storeId],
      ),
    );
    return Boolean(row?.owner_wizard_completed_at);
  },

  /** The first time stays. */
  async markComplete(storeId: string): Promise<void> {
    const now = nowIso();
    await onTurn(`ownerWizard:${storeId}`, (db) =>
      db.runAsync(
        `INSERT INTO store_settings (store_id, owner_wizard_completed_at, created_at, updated_at) VALUES (?, ?, ?, ?)
         ON CONFLICT(store_id) DO UPDATE SET
           owner_wizard_completed_at = excluded.owner_wizard_completed_at, updated_at = excluded.updated_at
         WHERE COALESCE(owner_wizard_completed_at, '') = ''`,
        [storeId, now, now, now],
      ),
    );
  },
};
