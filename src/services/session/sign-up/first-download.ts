/*
 * Takes a store through five steps in a fixed order and reports each to the watcher as active,
 * then as success or error. The first step to reject ends the run, so the later ones are never
 * reported. The snapshot fetched by the download step feeds both the import and the media cache. A
 * missing sample product or failed media doesn't stop the run.
 */
import { delay } from '@/lib/dates/time';
import { cacheBootstrapMedia } from '@/services/documents/media-cache';
import { type BootstrapPayload, storeService } from '@/services/sync/store';
import { onboardingData } from '@/stores/onboarding-store';

/**
 * Listed in the order in which downloadNewStore runs them. The literal keys make up
 * DownloadStepKey, so a step run under a key that isn't here won't compile.
 */
export const FIRST_DOWNLOAD_STEPS = [
  { key: 'prepare', title: 'Prepare device', description: 'Checking store access and device readiness.' },
  { key: 'download', title: 'Download data', description: 'Fetching products, customers, and settings.' },
  { key: 'import', title: 'Import offline database', description: 'Saving data to the local offline store.' },
  { key: 'cache', title: 'Cache media', description: 'Storing product images for offline access.' },
  { key: 'finalize', title: 'Finalize setup', description: 'Wrapping up onboarding and syncing state.' },
] as const;

export type DownloadStepKey = (typeof FIRST_DOWNLOAD_STEPS)[number]['key'];
export type DownloadStepStatus = 'pending' | 'active' | 'success' | 'error';

/**
 * 'pending' is never sent to onStep: whoever shows the steps has to start from it.
 */
export interface DownloadWatcher {
  onStep(key: DownloadStepKey, status: DownloadStepStatus): void;
  onProgress(text: string): void;
  onWarning(text: string): void;
}

/** Makes a new outlet work on this device without a network. Gives the closing words. */
export async function downloadNewStore(storeId: string, watcher: DownloadWatcher): Promise<string> {
  const { onStep, onProgress } = watcher;
  async function step<T>(key: DownloadStepKey, text: string, work: () => Promise<T>): Promise<T> {
    onProgress(text);
    onStep(key, 'active');
    // Rethrown after the report, because a swallowed error would let the next step work on a
    // missing result.
    const result = await work().catch((error) => {
      onStep(key, 'error');
      throw error;
    });
    onStep(key, 'success');
    return result;
  }

  await step('prepare', 'Preparing your device…', () => seedSample(storeId, watcher));
  const snapshot = await step('download', 'Downloading store data…', () => fetchSnapshot(storeId));
  await step('import', 'Importing data into the offline database…', () => importSnapshot(storeId, snapshot, watcher));
  const media = await step('cache', 'Caching media assets for offline use…', () =>
    cacheBootstrapMedia(storeId, snapshot.media, onProgress),
  );
  await step('finalize', 'Finalizing setup…', () => delay(250));
  // Failed media only leave this trace and whatever finalMessage says; the store counts as ready
  // all the same.
  if (media.failed > 0) console.warn('[BootstrapScreen] Media cache completed with pending downloads', media);
  return `All set! Your store is ready to use offline. ${media.finalMessage}`.trim();
}

const isOnDevice = async (storeId: string) => Boolean(await storeService.getBootstrapMetadata(storeId));

async function seedSample(storeId: string, { onProgress, onWarning }: DownloadWatcher): Promise<void> {
  // This step has an address, by which a store that is trading can get here.
  if (onboardingData().createdStoreId !== storeId && (await isOnDevice(storeId))) return;
  // Reached by the store just created, even on a second run with its data already here, and by a
  // store this device has no metadata of. A failed seeding becomes a warning, as the outlet works
  // without a sample.
  onProgress('Creating sample product…');
  await storeService
    .seedSampleData(storeId)
    .catch(() => onWarning('Sample product could not be loaded. You can add products manually later.'));
  await delay(300);
}

async function fetchSnapshot(storeId: string): Promise<BootstrapPayload> {
  const snapshot = await storeService.getBootstrapData(storeId);
  // Checked here so that an empty answer fails the download step, before the import has written
  // anything.
  if (!snapshot.store) throw new Error('The server sent no data for this store.');
  return snapshot;
}

/** As any download is written: with sync at rest, and with the stamps by which an outlet opens offline. */
async function importSnapshot(
  storeId: string,
  snapshot: BootstrapPayload,
  { onProgress }: DownloadWatcher,
): Promise<void> {
  // An outlet that is here already first sends what waits, which a snapshot from before would lack.
  const preparedPayload = (await isOnDevice(storeId)) ? undefined : snapshot;
  await storeService.downloadAndBootstrapStore(storeId, { force: true, preparedPayload });
  // Counted from the snapshot of the download step, even when that one was withheld above and the
  // store service got no payload.
  const { products, customers, transactions } = snapshot;
  onProgress(
    `Imported ${products.length} products, ${customers.length} customers, ${transactions.length} transactions.`,
  );
}
