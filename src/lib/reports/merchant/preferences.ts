/*
 * Makes the storage keys for a person's report lists and saved views, and turns stored text back
 * into values of known shape. Stored text is treated as unknown input: each field is checked
 * before it is used, and what does not fit is dropped or replaced by an empty value. The functions
 * that change favorites and recent reports return new objects and store nothing themselves, so the
 * caller has to write the result back.
 */
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { AUDIENCE_LABELS, CHANNEL_LABELS, type ReportAudience, type ReportChannel } from './labels';
import { type MerchantReportQuery, REPORT_PRESETS } from './query';

// What one person keeps of an organisation's reports on a device.

export const MERCHANT_REPORT_LIBRARY_PREFS_PREFIX = 'merchant-report-library-v1';
export const MERCHANT_REPORT_SAVED_VIEW_PREFIX = 'merchant-report-saved-view-v1';

export const merchantReportLibraryPrefsKey = (merchantId: string, userId: string): string =>
  [MERCHANT_REPORT_LIBRARY_PREFS_PREFIX, merchantId, userId].join(':');

export const merchantReportSavedViewKey = (merchantId: string, userId: string, reportId: string): string =>
  [MERCHANT_REPORT_SAVED_VIEW_PREFIX, merchantId, userId, reportId].join(':');

export interface MerchantReportLibraryPrefs {
  /** The newest first. */
  favorites: string[];
  recent: { id: string; opened_at: string }[];
}

export interface MerchantReportViewQuery
  extends Pick<
    MerchantReportQuery,
    | 'preset'
    | 'from'
    | 'to'
    | 'all_dates'
    | 'store_id'
    | 'store_ids'
    | 'audience'
    | 'channel'
    | 'compare'
    | 'agent_id'
    | 'row_dims'
    | 'col_dims'
    | 'measures'
  > {
  fields_hidden?: boolean;
  collapsed_groups?: string;
}

export interface MerchantReportSavedView {
  report_id: string;
  updated_at: string;
  query: MerchantReportViewQuery;
}

const MOST_RECENT = 8;

/**
 * Text that yields no record gives two empty lists, and a broken entry costs only itself.
 */
export function parseMerchantReportLibraryPrefs(text: string | null | undefined): MerchantReportLibraryPrefs {
  const stored = readRecord(text) ?? {};
  const favorites = Array.isArray(stored.favorites) ? stored.favorites : [];
  // A map keeps the order of insertion and here the first entry per id. As the list runs from the
  // newest, a duplicate loses its older opening.
  const recent = new Map<string, string>();
  for (const entry of Array.isArray(stored.recent) ? stored.recent : []) {
    // Counts the entries kept, not those read, so broken or repeated ones don't use up one of the
    // eight places.
    if (recent.size === MOST_RECENT) break;
    if (!isRecord(entry) || typeof entry.id !== 'string' || typeof entry.opened_at !== 'string') continue;
    if (!recent.has(entry.id)) recent.set(entry.id, entry.opened_at);
  }
  return {
    favorites: [...new Set(favorites.filter((id): id is string => typeof id === 'string' && id !== ''))],
    recent: [...recent].map(([id, opened_at]) => ({ id, opened_at })),
  };
}

export const toggleFavoriteReport = (
  prefs: MerchantReportLibraryPrefs,
  reportId: string,
): MerchantReportLibraryPrefs => {
  // A shorter list means the report was a favorite and is now removed; otherwise it goes to the
  // front. From ['a', 'b'], toggling 'a' gives ['b'] and toggling 'c' gives ['c', 'a', 'b'].
  const others = prefs.favorites.filter((id) => id !== reportId);
  return { ...prefs, favorites: others.length < prefs.favorites.length ? others : [reportId, ...others] };
};

/**
 * The old entry is taken out before the cut to eight, so reopening a listed report moves it to the
 * front and pushes no other out.
 */
export const recordRecentReport = (
  prefs: MerchantReportLibraryPrefs,
  reportId: string,
  openedAt = new Date().toISOString(),
): MerchantReportLibraryPrefs => ({
  ...prefs,
  recent: [{ id: reportId, opened_at: openedAt }, ...prefs.recent.filter(({ id }) => id !== reportId)].slice(
    0,
    MOST_RECENT,
  ),
});

const TEXTS = ['from', 'to', 'store_ids', 'agent_id', 'row_dims', 'col_dims', 'measures', 'collapsed_groups'] as const;
const FLAGS = ['all_dates', 'compare', 'fields_hidden'] as const;

const isKeyOf = <Labels extends object>(labels: Labels, id: unknown): id is keyof Labels =>
  typeof id === 'string' && Object.hasOwn(labels, id);

/**
 * Without a report id, an update time and a query record there is no view, and the answer is null.
 * Within the query a bad field does not spoil the rest: an unknown preset is left out, while an
 * unknown audience, channel or store becomes null.
 */
export function parseMerchantReportSavedView(text: string | null | undefined): MerchantReportSavedView | null {
  const stored = readRecord(text);
  const { report_id, updated_at, query } = stored ?? {};
  if (typeof report_id !== 'string' || typeof updated_at !== 'string' || !isRecord(query)) return null;
  const preset = REPORT_PRESETS.find((known) => known === query.preset);
  const texts = TEXTS.filter((field) => typeof query[field] === 'string').map((field) => [field, query[field]]);
  // Only a literal true counts; false, 1 or "true" leave the flag out.
  const flags = FLAGS.filter((field) => query[field] === true).map((field) => [field, true]);
  const audience: ReportAudience | null = isKeyOf(AUDIENCE_LABELS, query.audience) ? query.audience : null;
  const channel: ReportChannel | null = isKeyOf(CHANNEL_LABELS, query.channel) ? query.channel : null;
  return {
    report_id,
    updated_at,
    query: {
      ...(preset && { preset }),
      store_id: typeof query.store_id === 'string' ? query.store_id : null,
      audience,
      channel,
      ...Object.fromEntries([...texts, ...flags]),
    },
  };
}

/** Labels joined by commas; one inside a label is escaped, so that "Adom Wholesale, Makola" stays one group. */
export const joinCollapsedGroups = (labels: Iterable<string>): string =>
  [...labels].map((label) => label.replace(/[\\,]/g, '\\$&')).join(',');

/**
 * Takes an escaped pair as one unit, so only a bare comma ends a label, then strips the
 * backslashes: "Adom Wholesale\, Makola,Osu" gives two labels, the first with its comma. The s
 * flag lets an escaped character be a line break too. Empty text gives an empty list.
 */
export const splitCollapsedGroups = (text: string): string[] =>
  [...text.matchAll(/(?:\\.|[^,\\])+/gs)].map(([label]) => label.replace(/\\(.)/gs, '$1'));
