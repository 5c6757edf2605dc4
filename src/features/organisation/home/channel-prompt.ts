/*
 * Finds the one outlet whose owner should be asked for a channel, going through the list in its
 * given order and stopping at the first match.
 */
import { withLocalDb } from '@/db';
import type { StoreMembershipSummary } from '@/lib/landing/post-login';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import { keyValueStore } from '@/platform/storage/key-value';

export interface PromptTarget {
  storeId: string;
  storeName: string;
}

export const dismissalKey = (storeId: string) => `merchant:channel_prompt_dismissed:${storeId}`;

const readLocalChannel = async (storeId: string) =>
  resolvePlatformChannelId(
    await withLocalDb((db) =>
      db.getFirstAsync('SELECT platform_channel_id FROM stores WHERE id = ? LIMIT 1', [storeId]),
    ),
  );

/** The first of the person's own outlets whose channel nobody chose, and for which the reminder wasn't closed. */
export async function findOutletWithoutChannel(
  outlets: readonly StoreMembershipSummary[],
): Promise<PromptTarget | null> {
  try {
    // Trimmed and lowercased, so " Owner" counts as an owner too.
    for (const outlet of outlets.filter(({ role }) => role.trim().toLowerCase() === 'owner')) {
      if ((await keyValueStore.getItem(dismissalKey(outlet.id))) === '1') continue;
      // A source of "default" means asking even though an id is present; any other source, null
      // included, is believed if the outlet or else this device's own row has an id.
      const isChosen = outlet.platformChannelSource !== 'default';
      if (isChosen && (resolvePlatformChannelId(outlet) || (await readLocalChannel(outlet.id)))) continue;
      return { storeId: outlet.id, storeName: outlet.name };
    }
  } catch (error) {
    console.warn('[MerchantStoreChannelPrompt] Failed to resolve channel status', error);
  }
  // A failed lookup also ends here, so an error means no prompt.
  return null;
}
