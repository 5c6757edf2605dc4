import { secureStorage } from '@/lib/access/secure-storage';
import { isOnline } from '@/lib/network';
import { authService } from '@/services/access/auth';

/**
 * Earlier versions kept an owner's passcode itself on the device. It becomes the member's passcode at the server, in
 * every outlet they own, and is then removed. Never fails its caller.
 */
export async function migrateLegacyOfflinePasscodes({
  username,
}: {
  username: string;
  userId: string;
}): Promise<{ rotated: number; attempted: number }> {
  const nothing = { rotated: 0, attempted: 0 };
  const name = username.trim();
  if (!name) return nothing;
  const key = `offline_passcode_${name}`;
  try {
    const passcode = await secureStorage.getItem(key);
    if (!passcode || !(await isOnline())) return nothing;
    const owned = (await authService.getUserStores()).filter(
      ({ role, membershipId }) => role === 'owner' && membershipId,
    );
    const { staffService } = await import('@/services/session/staff');
    let rotated = 0;
    for (const { id, membershipId } of owned) {
      try {
        if (membershipId) await staffService.rotatePasscode(id, membershipId, passcode);
        rotated += 1;
      } catch (error) {
        console.warn('[passcodeService] Failed to migrate legacy passcode for store', id, error);
      }
    }
    if (rotated > 0) await secureStorage.removeItem(key);
    return { rotated, attempted: owned.length };
  } catch (error) {
    console.warn('[passcodeService] Legacy passcode migration failed', error);
    return nothing;
  }
}
