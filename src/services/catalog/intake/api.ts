/*
 * Builds the product-intake requests of a merchant: library search, saved profile, photos, reading
 * jobs and the normalizing of rows. Each function makes its address with intakePath and hands it
 * to apiClient, with ofOutlet for calls that concern an outlet; the two profile calls go without
 * it. Nothing is kept between calls, and errors aren't caught here, so retrying is up to callers
 * such as the two queues. The answers are typed but not checked.
 */
import type { AiRequestRow, AiSuggestion } from '@/lib/intake/ai-packaging';
import type { ExtractionJob } from '@/lib/intake/editing';
import type { LibraryProduct } from '@/lib/intake/library';
import type { IntakeProfile } from '@/lib/intake/row-problems';
import { apiClient, ofOutlet } from '@/services/api';

// What the server does for product intake.

export const LIBRARY_PAGE_SIZE = 50;

/**
 * Some fields depend on others: a cursor takes the place of page, and categoryId has an effect
 * only together with channelId.
 */
export interface LibraryQuery {
  catalogId: string;
  text?: string;
  page?: number;
  cursor?: string | null;
  channelId?: string | null;
  categoryId?: string | null;
  allCountries?: boolean;
  hideAdded?: boolean;
  /** The pages after the first need no facets. */
  withoutFacets?: boolean;
}

export interface LibraryFacet {
  id: string;
  name: string;
  count?: number;
}

/**
 * next_cursor is what the following query passes as cursor. The facets are optional, as a query
 * can ask for none.
 */
export interface LibraryPage {
  products: LibraryProduct[];
  next_cursor: string | null;
  has_more: boolean;
  country: string | null;
  all_countries: boolean;
  facets?: { channels?: LibraryFacet[]; categories?: LibraryFacet[] };
}

export interface PhotoAsset {
  id: string;
  thumbnail_url: string | null;
  image_url: string | null;
  name: string | null;
}

export interface SavedIntakeProfile {
  profile: IntakeProfile | null;
  /** The server can keep which units are sold, and which can be split. */
  reviewed_unit_flags?: boolean;
}

/**
 * Only the merchant is encoded here. The path is added as it stands, so it must begin with a
 * slash, and callers encode the ids they put into it.
 */
export const intakePath = (merchantId: string, path: string): string =>
  `/merchants/${encodeURIComponent(merchantId)}/product-intake${path}`;

/**
 * Filters that are unset are left out instead of being sent empty. Catalog 'c' with text ' milk '
 * and a category but no channel gives catalog_id=c&limit=50&page=1&q=milk.
 */
function libraryParameters(query: LibraryQuery, storeId?: string | null): URLSearchParams {
  const text = query.text?.trim();
  // Either a cursor or a page is sent, never both. Without a cursor, or with an empty one, it is
  // the page, starting from 1.
  const place = query.cursor ? ['cursor', query.cursor] : ['page', String(query.page ?? 1)];
  return new URLSearchParams([
    ['catalog_id', query.catalogId],
    ['limit', String(LIBRARY_PAGE_SIZE)],
    place,
    ...(text ? [['q', text]] : []),
    ...(query.channelId ? [['channel_id', query.channelId]] : []),
    ...(query.channelId && query.categoryId ? [['category_id', query.categoryId]] : []),
    ...(query.allCountries ? [['all_countries', 'true']] : []),
    ...(query.hideAdded ? [['hide_added', 'true']] : []),
    ...(query.withoutFacets ? [['facets', 'none']] : []),
    ...(storeId ? [['store_id', storeId]] : []),
  ]);
}

/**
 * The outlet goes along twice, as the store_id parameter and through ofOutlet. The signal lets a
 * caller drop a search that a newer one has overtaken.
 */
export const searchLibrary = (
  merchantId: string,
  query: LibraryQuery,
  storeId?: string | null,
  { signal }: { signal?: AbortSignal } = {},
): Promise<LibraryPage> =>
  apiClient.get(intakePath(merchantId, `/library?${libraryParameters(query, storeId)}`), ofOutlet(storeId), { signal });

export const readIntakeProfile = (merchantId: string): Promise<SavedIntakeProfile> =>
  apiClient.get(intakePath(merchantId, '/profile'));

export const saveIntakeProfile = (merchantId: string, profile: IntakeProfile): Promise<unknown> =>
  apiClient.patch(intakePath(merchantId, '/profile'), { profile });

/**
 * Posts to the same address as enqueueImageGroups; the key in the body tells a flat list of
 * pictures from groups.
 */
export const enqueueImages = (merchantId: string, mediaAssetIds: string[], storeId?: string | null): Promise<unknown> =>
  apiClient.post(intakePath(merchantId, '/extractions'), { media_asset_ids: mediaAssetIds }, ofOutlet(storeId));

/** One list of pictures a product, one job for each. */
export const enqueueImageGroups = (
  merchantId: string,
  imageGroups: string[][],
  storeId?: string | null,
): Promise<{ jobs: ExtractionJob[] }> =>
  apiClient.post(intakePath(merchantId, '/extractions'), { image_groups: imageGroups }, ofOutlet(storeId));

/** The same photo again is the same picture. */
export const registerCapturedPhoto = (
  merchantId: string,
  requestId: string,
  uploaded: { path: string; fileId: string },
  storeId?: string | null,
): Promise<PhotoAsset> =>
  apiClient.post(
    intakePath(merchantId, '/photo-assets'),
    { request_id: requestId, image_path: uploaded.path, imagekit_file_id: uploaded.fileId },
    ofOutlet(storeId),
  );

/**
 * Each id is encoded before the joining, so a comma inside an id can't be taken for a separator:
 * 'a,b' and 'c' become ids=a%2Cb,c.
 */
export const readImageJobs = (
  merchantId: string,
  jobIds: readonly string[],
  storeId?: string | null,
): Promise<{ jobs: ExtractionJob[] }> =>
  apiClient.get(
    intakePath(merchantId, `/extractions?ids=${jobIds.map(encodeURIComponent).join(',')}`),
    ofOutlet(storeId),
  );

/**
 * The action travels in the body, and the job to change is named by the address.
 */
export const changeImageJob = (
  merchantId: string,
  jobId: string,
  action: 'pause' | 'resume' | 'retry',
  storeId?: string | null,
): Promise<ExtractionJob> =>
  apiClient.patch(intakePath(merchantId, `/extractions/${encodeURIComponent(jobId)}`), { action }, ofOutlet(storeId));

/**
 * Rows and retry_at are both optional. A caller has to look at retry_at first, as the AI queue
 * does, and then match the rows to those it sent by their ref rather than by position.
 */
export const normalizeRows = (
  merchantId: string,
  rows: AiRequestRow[],
  storeId?: string | null,
): Promise<{ rows?: AiSuggestion[]; retry_at?: string; message?: string }> =>
  apiClient.post(intakePath(merchantId, '/normalize'), { rows }, ofOutlet(storeId));
