import { withLocalDb } from '@/db';
import type { AuthUser } from '@/lib/access/auth-user';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import { needsStoreAudienceMigration } from '@/lib/settings/store-audience';
import { getStoreMembershipRole } from '@/services/access/permissions';
import { ownerWizardService } from '@/services/settings/owner-wizard';
import { useAuthStore } from '@/stores/auth-store';
import type { SelectedStore } from '@/stores/session-state';

/** What an outlet still lacks before its people can work in it. */
export interface StoreMigrationStatus {
  needsMigration: boolean;
  /** The user owns the outlet and can fill in what is missing. */
  isOwner: boolean;
  missingPlatformCategory: boolean;
  missingStorePhone: boolean;
  missingOwnerLastName: boolean;
  missingStoreAudience: boolean;
}

export async function getStoreMigrationStatus(
  storeId: string,
  userId: string,
  user: AuthUser | null,
  store: SelectedStore | null,
  { storeFetched = false }: { storeFetched?: boolean } = {},
): Promise<StoreMigrationStatus> {
  const isOwner = (await getStoreMembershipRole(storeId, userId)) === 'owner';
  // The server's own record is newer than the row on this device.
  const phone = (!storeFetched && (await readLocalPhone(storeId))) || store?.phone?.trim();
  const missing = {
    missingPlatformCategory: resolvePlatformChannelId(store) === null,
    missingStorePhone: !phone,
    missingOwnerLastName: isOwner && !user?.last_name?.trim(),
    missingStoreAudience: needsStoreAudienceMigration(store?.target),
  };
  return { ...missing, isOwner, needsMigration: Object.values(missing).includes(true) };
}

async function readLocalPhone(storeId: string): Promise<string | undefined> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ phone: string | null }>('SELECT phone FROM stores WHERE id = ?', [storeId]),
  );
  return row?.phone?.trim();
}

/** An owner who has nothing left to set up is not led through it on this device. */
export async function markOwnerWizardComplete(storeId: string, status: StoreMigrationStatus): Promise<void> {
  if (status.isOwner && !status.needsMigration) await ownerWizardService.markComplete(storeId);
}

export async function syncOwnerWizardCompletion(storeId: string): Promise<void> {
  const { user, selectedStore } = useAuthStore.getState();
  if (!user) return;
  await markOwnerWizardComplete(storeId, await getStoreMigrationStatus(storeId, user.id, user, selectedStore));
}
