/*
 * Downloads the marketplace's channels, subcategories, leaves and schemas, and answers from one
 * shared cache where it can. A download looks in the cache first and asks the server when nothing
 * is known or the caller forces it. It then filters the answer and lays it into the cache through
 * keep. On a native device the cache lives in memory alone, while a browser also stores it as
 * JSON. The index builders combine cached or fresh leaves with the time of the last channel
 * download.
 */
import type { SpecField } from '@/lib/catalog/taxonomy/spec-form';
import {
  buildChannelTaxonomyIndex,
  type ChannelTaxonomyIndex,
  GLOBAL_CHANNEL,
  leafCategoryName,
  type TaxonomyLeaf,
} from '@/lib/catalog/taxonomy/tree';
import { isRecord } from '@/lib/values/guards';
import { numberOr, readRecord } from '@/lib/values/server-row';
import { isNative } from '@/platform/app/runtime';
import { keyValueStore } from '@/platform/storage/key-value';
import { apiClient } from '@/services/api';

/** The broad category of what an outlet sells, and the top of the marketplace's tree. */
export interface PlatformChannel {
  id: string;
  name: string;
}

/** The details that a leaf asks of its products. */
export interface SubcategorySchema {
  schema_version: number;
  fields: SpecField[];
}

interface PlatformCatalogCache {
  channels: PlatformChannel[];
  /** The same list: older servers, and what was kept of them, call the channels categories. */
  categories: PlatformChannel[];
  /**
   * An empty list in here counts as unknown to the fetchers, whether it was never asked for or
   * came back empty.
   */
  subcategoriesByCategory: Record<string, { id: string }[]>;
  leavesByChannel: Record<string, TaxonomyLeaf[]>;
  allLeaves: TaxonomyLeaf[];
  schemasBySubcategory: Record<string, SubcategorySchema>;
  /** When the channels were last downloaded; 0 for never. */
  fetchedAt: number;
}

const CACHE_KEY = 'platform_catalog_cache_v3';

/** Of every user and outlet of the device, and never out of date by itself. A browser keeps it over a restart. */
let held: PlatformCatalogCache | null = null;

const hasId = (entry: unknown): entry is { id: string } => isRecord(entry) && typeof entry.id === 'string';
const isNamed = (entry: unknown): entry is PlatformChannel => hasId(entry) && 'name' in entry && !!entry.name;
const isField = (entry: unknown): entry is SpecField =>
  isRecord(entry) && [entry.key, entry.label, entry.field_type].every((text) => typeof text === 'string');

/**
 * Anything but an array under the key gives an empty list, and entries that fail the check drop
 * out one by one: [{ id: 'a' }, { id: 5 }] read with hasId leaves only the first.
 */
function listOf<T>(record: unknown, key: string, isEntry: (entry: unknown) => entry is T): T[] {
  const list = isRecord(record) ? record[key] : null;
  return Array.isArray(list) ? list.filter(isEntry) : [];
}

/**
 * The ids stay even where a value cannot be read: such a channel keeps its key with an empty list,
 * which makes the next fetch ask again.
 */
function mapOf<T>(kept: unknown, read: (entry: unknown) => T): Record<string, T> {
  return isRecord(kept) ? Object.fromEntries(Object.entries(kept).map(([id, entry]) => [id, read(entry)])) : {};
}

/**
 * The older name is looked at only when the newer one yields no usable entry, so an empty channels
 * list falls through to categories as well.
 */
function channelsOf(record: unknown): PlatformChannel[] {
  const channels = listOf(record, 'channels', isNamed);
  return channels.length > 0 ? channels : listOf(record, 'categories', isNamed);
}

const schemaOf = (record: unknown): SubcategorySchema => ({
  schema_version: isRecord(record) ? numberOr(record.schema_version, 0) : 0,
  fields: listOf(record, 'fields', isField),
});

/**
 * Rebuilds each part by itself, so one damaged part of a stored cache does not cost the others. An
 * empty object gives an empty cache.
 */
function cacheOf(kept: Record<string, unknown>): PlatformCatalogCache {
  const channels = channelsOf(kept);
  return {
    channels,
    categories: channels,
    subcategoriesByCategory: mapOf(kept.subcategoriesByCategory, (list) => listOf({ list }, 'list', hasId)),
    leavesByChannel: mapOf(kept.leavesByChannel, (list) => listOf({ list }, 'list', isNamed)),
    allLeaves: listOf(kept, 'allLeaves', isNamed),
    schemasBySubcategory: mapOf(kept.schemasBySubcategory, schemaOf),
    fetchedAt: numberOr(kept.fetchedAt, 0),
  };
}

async function readCache(): Promise<PlatformCatalogCache> {
  // Storage is asked only in a browser and only while nothing is held. A failed read counts as
  // nothing stored.
  const kept = held || isNative() ? null : readRecord(await keyValueStore.getItem(CACHE_KEY).catch(() => null));
  // Two early callers may both wait for the storage. The first to end sets the cache, and the
  // second must not put the stored copy over it, as news may have been kept meanwhile.
  held ??= cacheOf(kept ?? {});
  return held;
}

/** Lays news over what is held now: other downloads may have ended since this one began. */
async function keep(newsOf: (cache: PlatformCatalogCache) => Partial<PlatformCatalogCache>): Promise<void> {
  const cache = await readCache();
  held = { ...cache, ...newsOf(cache) };
  // Memory has the news already. When the storage refuses the write, only the copy for the next
  // start is lost.
  if (!isNative()) await keyValueStore.setItem(CACHE_KEY, JSON.stringify(held)).catch(() => {});
}

/**
 * Each part is encoded by itself, so a slash in an id adds no step to the path: 'channels', 'a/b',
 * 'leaves' becomes /platform-catalog/channels/a%2Fb/leaves.
 */
const path = (...parts: string[]) => `/platform-catalog/${parts.map(encodeURIComponent).join('/')}`;

export async function fetchPlatformChannels(force = false): Promise<PlatformChannel[]> {
  const known = (await readCache()).channels;
  if (!force && known.length > 0) return known;
  // Any failure of the first request leads to a second one under the older name. If that fails
  // too, the error reaches the caller and the cache stays as it was.
  const channels = channelsOf(await apiClient.get(path('channels')).catch(() => apiClient.get(path('categories'))));
  // The one download that moves fetchedAt: fresh leaves or schemas leave it alone.
  await keep(() => ({ channels, categories: channels, fetchedAt: Date.now() }));
  return channels;
}

export async function fetchSubcategories(channelId: string, force = false): Promise<{ id: string }[]> {
  const known = (await readCache()).subcategoriesByCategory[channelId] ?? [];
  if (!force && known.length > 0) return known;
  const found = listOf(await apiClient.get(path('categories', channelId, 'subcategories')), 'subcategories', hasId);
  await keep((cache) => ({ subcategoriesByCategory: { ...cache.subcategoriesByCategory, [channelId]: found } }));
  return found;
}

export async function fetchChannelLeaves(channelId: string, force = false): Promise<TaxonomyLeaf[]> {
  const known = (await readCache()).leavesByChannel[channelId] ?? [];
  if (!force && known.length > 0) return known;
  const sent: TaxonomyLeaf[] = listOf(await apiClient.get(path('channels', channelId, 'leaves')), 'leaves', isNamed);
  // A leaf sent without a parent hangs directly under the channel; a parent that was sent stays.
  const leaves = sent.map((leaf) => ({ ...leaf, parent_id: leaf.parent_id ?? channelId }));
  await keep((cache) => ({ leavesByChannel: { ...cache.leavesByChannel, [channelId]: leaves } }));
  return leaves;
}

export async function fetchAllActiveLeaves(force = false): Promise<TaxonomyLeaf[]> {
  const known = (await readCache()).allLeaves;
  if (!force && known.length > 0) return known;
  const allLeaves: TaxonomyLeaf[] = listOf(await apiClient.get(path('leaves')), 'leaves', isNamed);
  await keep(() => ({ allLeaves }));
  return allLeaves;
}

/** Kept also when it asks for nothing. */
export async function fetchSubcategorySchema(subcategoryId: string, force = false): Promise<SubcategorySchema> {
  const known = (await readCache()).schemasBySubcategory[subcategoryId];
  if (!force && known) return known;
  const schema = schemaOf(await apiClient.get(path('subcategories', subcategoryId, 'schema')));
  await keep((cache) => ({ schemasBySubcategory: { ...cache.schemasBySubcategory, [subcategoryId]: schema } }));
  return schema;
}

/**
 * Goes through the channels one after another and stops at the first that has the id. A channel's
 * subcategories are fetched only when its leaves lack it, so an empty cache costs up to two
 * requests per channel. A failed request ends the whole search with its error.
 */
export async function resolveChannelIdForSubcategory(subcategoryId: string): Promise<string | null> {
  const isIt = ({ id }: { id: string }) => id === subcategoryId;
  for (const { id } of await fetchPlatformChannels()) {
    if ((await fetchChannelLeaves(id)).some(isIt) || (await fetchSubcategories(id)).some(isIt)) return id;
  }
  return null;
}

export async function getChannelTaxonomyIndex(channelId: string, force = false): Promise<ChannelTaxonomyIndex | null> {
  const { channels, fetchedAt } = await readCache();
  const leaves = await fetchChannelLeaves(channelId, force);
  // The channels are not downloaded for the sake of the name: while they are unknown, the index
  // carries this plain word.
  const name = channels.find(({ id }) => id === channelId)?.name ?? 'Channel';
  return leaves.length > 0 ? buildChannelTaxonomyIndex(channelId, name, leaves, fetchedAt) : null;
}

export async function getGlobalTaxonomyIndex(force = false): Promise<ChannelTaxonomyIndex | null> {
  const leaves = await fetchAllActiveLeaves(force);
  // This is the time of the channels, not of the leaves: 0 while no channels were downloaded,
  // however fresh the leaves are.
  const { fetchedAt } = await readCache();
  return leaves.length > 0
    ? buildChannelTaxonomyIndex(GLOBAL_CHANNEL.id, GLOBAL_CHANNEL.name, leaves, fetchedAt)
    : null;
}

/** What is known already, without asking the server. */
export function getCachedLeafCategoryNames(): Map<string, string> {
  // The full list stands before those of the channels, so its name wins. A Map keeps the last
  // entry of an id, hence the reversal below; it turns round a new array, never a cached one.
  const leaves = held ? [...held.allLeaves, ...Object.values(held.leavesByChannel).flat()] : [];
  // Of two with the same id the first counts.
  return new Map(leaves.reverse().map((leaf) => [leaf.id, leafCategoryName(leaf)]));
}

/**
 * Answers at once from memory. Until some fetch has read the stored cache, a browser reports 0 and
 * no leaves too.
 */
export const getCatalogCacheMeta = () => ({
  fetchedAt: held?.fetchedAt ?? 0,
  hasLeaves: held ? [held.allLeaves, ...Object.values(held.leavesByChannel)].some(({ length }) => length > 0) : false,
});

export async function warmChannelCatalogCache(channelId: string | null | undefined): Promise<void> {
  if (!channelId) return;
  // Forced, so known leaves are renewed as well. After a failure they stay, and the caller hears
  // nothing of it.
  await fetchChannelLeaves(channelId, true).catch((error) =>
    console.warn('[platform-catalog] warmChannelCatalogCache failed', error),
  );
}

/**
 * Empties the memory only: in a browser the next read takes up the stored copy again.
 */
export function forgetPlatformCatalogForTests(): void {
  held = null;
}
