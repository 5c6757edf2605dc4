import type { OpenMarket } from '@/lib/onboarding/store-type-scope';
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/key-value';
import { isNative } from '@/platform/runtime';
import { apiClient } from '@/services/api';

/** The broad category of what an outlet sells. */
export interface PlatformChannel {
  id: string;
  name: string;
}

const CACHE_KEY = 'platform_catalog_cache_v3';

/** Of every user and outlet of the device, and never out of date by itself. A browser keeps it over a restart. */
let held: Record<string, unknown> | null = null;

async function readCache(): Promise<Record<string, unknown>> {
  if (!held && !isNative()) held = readRecord(await keyValueStore.getItem(CACHE_KEY).catch(() => null));
  return held ?? {};
}

const isNamed = (entry: unknown) => isRecord(entry) && typeof entry.id === 'string' && typeof entry.name === 'string';

/** Older servers, and what was kept of them, call the channels categories. */
function channelsOf(record: unknown): PlatformChannel[] {
  const lists = isRecord(record) ? [record.channels, record.categories] : [];
  return (
    lists
      .filter(Array.isArray)
      .find((list) => list.length > 0)
      ?.filter(isNamed) ?? []
  );
}

export async function fetchPlatformChannels(force = false): Promise<PlatformChannel[]> {
  const known = channelsOf(await readCache());
  if (!force && known.length > 0) return known;
  const channels = channelsOf(
    await apiClient.get('/platform-catalog/channels').catch(() => apiClient.get('/platform-catalog/categories')),
  );
  held = { ...(await readCache()), channels, categories: channels, fetchedAt: Date.now() };
  if (!isNative()) await keyValueStore.setItem(CACHE_KEY, JSON.stringify(held)).catch(() => {});
  return channels;
}

export async function fetchEnabledOpenMarkets(countryCode?: string | null): Promise<OpenMarket[]> {
  const code = countryCode?.trim().toUpperCase() ?? '';
  const country = code.length === 2 ? `&country_code=${encodeURIComponent(code)}` : '';
  const answer = await apiClient.get(`/open-markets?status=enabled${country}`);
  return isRecord(answer) && Array.isArray(answer.markets) ? answer.markets : [];
}
