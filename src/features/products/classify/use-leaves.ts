/*
 * Loads the categories of one channel, or of all, together with the index that the picker
 * searches. A failure or an empty answer becomes a message in the result, so callers look at the
 * index and the message.
 */
import { useServerData } from '@/components/data';
import {
  buildChannelTaxonomyIndex,
  type ChannelTaxonomyIndex,
  GLOBAL_CHANNEL,
  type TaxonomyLeaf,
} from '@/lib/catalog/taxonomy/tree';
import { fetchAllActiveLeaves, fetchChannelLeaves, getCatalogCacheMeta } from '@/services/settings/platform-catalog';

export interface Leaves {
  leaves: readonly TaxonomyLeaf[];
  /**
   * Null whenever there are no leaves; the card takes this as the sign to show a hint in place of
   * the picker.
   */
  index: ChannelTaxonomyIndex | null;
  /** Why there are none. */
  message: string | null;
}

const NONE_IN_CHANNEL =
  'No platform subcategories found for this channel yet. Pick All channels above, or add taxonomy leaves in Quarvel.';
const NONE_AT_ALL = 'No platform subcategories found yet. Check your connection, then retry.';
const FAILED = 'Could not load platform subcategories. Check your connection and try again.';

/**
 * Errors are caught and returned as a result, which lets the screen show the message with its own
 * retry button.
 */
async function loadLeaves(channel: { id: string; name: string } | null): Promise<Leaves> {
  try {
    const sent = await (channel ? fetchChannelLeaves(channel.id, true) : fetchAllActiveLeaves(true));
    // Some servers answer with the channel itself where nothing stands below it.
    const leaves = sent.length === 1 && sent[0]?.id === channel?.id ? [] : sent;
    if (leaves.length === 0) return { leaves, index: null, message: channel ? NONE_IN_CHANNEL : NONE_AT_ALL };
    const { id, name } = channel ?? GLOBAL_CHANNEL;
    // The cache's time is read after the fetch above has ended. A missing time or 0 falls back to
    // the present moment.
    const index = buildChannelTaxonomyIndex(id, name, leaves, getCatalogCacheMeta().fetchedAt || Date.now());
    return { leaves, index, message: null };
  } catch (error) {
    console.warn('[ClassifyProducts] leaves load failed', error);
    return { leaves: [], index: null, message: FAILED };
  }
}

/** The categories of one channel; without one, of all. */
export const useLeaves = (channel: { id: string; name: string } | null) =>
  useServerData(`leaves:${channel?.id ?? ''}`, () => loadLeaves(channel));
