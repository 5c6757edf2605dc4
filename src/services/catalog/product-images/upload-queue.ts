/*
 * Sends product photos to the server from a stored list, one attempt at a time. `enqueue`, a
 * return of the network, `resume` and `retry` all lead to `processQueue`, which admits one run per
 * tab and, by a lock, one among the tabs. That run takes each pending item through `processItem`,
 * which leaves it completed, failed, or pending again with a timer, unless it was removed
 * meanwhile. A new status goes into `saved` before `tell` reports it, so a listener that looks the
 * item up finds that status; `firstTry` relies on this order.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { isOnline, subscribeToNetworkStatus } from '@/lib/network';
import { letProcessEnd } from '@/platform/app/let-process-end';
import { withWebLock } from '@/platform/tabs/web-lock';
import { attachMediaToProduct } from '../media-library';
import { SavedUploads, UPLOAD_QUEUE_KEY, type UploadItem, type UploadStatus } from './saved-uploads';
import { afterFailure, needsSignIn, registerPhoto, uploadPhoto, waitsForProduct } from './upload-step';

export interface UploadEvent {
  id: string;
  status: UploadStatus;
  error?: string;
}

type NewUpload = Pick<UploadItem, 'localUri' | 'productId' | 'storeId' | 'fileName'> &
  Partial<Pick<UploadItem, 'displayOrder' | 'makePrimary' | 'mediaAssetId'>>;

const RETRY_DELAY_MS = 5000;
const LONGEST_DELAY_MS = 300_000;
const COMPLETED_STAYS_MS = 5000;
const LONGEST_WAIT_MS = 8000;
/**
 * The text has an effect of its own: `firstTry` settles on an item that has an `error`, so a photo
 * that waits for its product is answered for at once and not after the full wait.
 */
const WAITING = { status: 'pending', error: 'The product is still on its way.' } as const;
/**
 * Spread over an item, these overwrite the old failure, and `JSON.stringify` leaves out undefined
 * keys, so nothing of it is stored.
 */
const NO_ERROR = { error: undefined, errorCode: undefined, errorStatusCode: undefined };

/** Carries product photos to the server, one after another, over restarts and lost connections. */
export class ImageUploadQueueService {
  private readonly saved = new SavedUploads();
  private readonly listeners = new Set<(event: UploadEvent) => void>();
  private isRunning = false;
  private stopFollowingNetwork: (() => void) | null = null;

  /** Takes up what an earlier run left. Every other use of the queue does so too. */
  start(): void {
    // The subscription doubles as the mark that the queue has started. It is set before `resume`
    // runs, which calls `start` again and would otherwise go round in a circle. `destroy` clears
    // it, so a later use subscribes anew.
    if (this.stopFollowingNetwork) return;
    this.stopFollowingNetwork = subscribeToNetworkStatus((status) => {
      if (status.isOnline) void this.processQueue();
    });
    void this.resume();
  }

  /** For whoever has just signed in: what had failed for want of a session, or of a right, is tried again. */
  async resume(): Promise<void> {
    // Completed items are dropped below because the timer that removes them doesn't outlive a
    // restart. Failures of another kind stay failed until `retry`, and the attempts counted so far
    // are kept.
    this.start();
    await this.saved.change((items) =>
      items
        .filter(({ status }) => status !== 'completed')
        .map((item) =>
          item.status === 'failed' && needsSignIn(item.errorStatusCode, item.errorCode)
            ? { ...item, status: 'pending', ...NO_ERROR }
            : item,
        ),
    );
    await this.processQueue();
  }

  /**
   * Resolves once the item is in the list, not when the photo is up; the outcome comes through
   * `tell`.
   */
  async enqueue({ displayOrder = 0, makePrimary = false, ...upload }: NewUpload): Promise<string> {
    this.start();
    const id = `upload-${Date.now()}-${Math.random().toString(36).slice(2, 11)}`;
    const item: UploadItem = {
      ...upload,
      id,
      displayOrder,
      makePrimary,
      status: 'pending',
      retryCount: 0,
      createdAt: nowIso(),
    };
    await this.saved.change((items) => [...items, item]);
    this.tell({ id, status: 'pending' });
    void this.processQueue();
    return id;
  }

  getUploadStatus(id: string): UploadItem | undefined {
    return this.saved.items.find((item) => item.id === id);
  }

  getUploadsForProduct(productId: string): UploadItem[] {
    this.start();
    return this.saved.items.filter((item) => item.productId === productId && item.status !== 'completed');
  }

  getPendingForProduct(productId: string): UploadItem[] {
    return this.getUploadsForProduct(productId).filter(({ status }) => status === 'pending');
  }

  /** The photo after its first try; null when that takes longer than somebody waits in front of it. */
  firstTry(localUri: string): Promise<UploadItem | null> {
    return new Promise((resolve) => {
      const look = () => {
        const item = this.saved.items.find((one) => one.localUri === localUri);
        if (item?.status === 'completed' || item?.error) settle(item);
      };
      const settle = (item: UploadItem | null) => {
        clearTimeout(timer);
        stop();
        resolve(item);
      };
      const timer = setTimeout(() => settle(null), LONGEST_WAIT_MS);
      const stop = this.addListener(look);
      // Comes last because `settle` needs both `timer` and `stop`, and after the listener is in
      // place, so a try that ends early is seen either here or by its event.
      look();
    });
  }

  removeFromQueue(id: string): Promise<void> {
    return this.saved.change((items) => items.filter((item) => item.id !== id));
  }

  removeUploadsOf(localUri: string): Promise<void> {
    return this.saved.change((items) => items.filter((item) => item.localUri !== localUri));
  }

  async retry(id: string): Promise<void> {
    const status = this.getUploadStatus(id)?.status;
    // An item that is uploading is left to its present attempt. For the others a count of zero
    // gives the full number of attempts again.
    if (status !== 'failed' && status !== 'pending') return;
    await this.saved.update(id, { status: 'pending', retryCount: 0, ...NO_ERROR });
    await this.processQueue();
  }

  async processQueue(): Promise<void> {
    // An item marked as uploading counts as work too, since it may stem from an attempt that was
    // cut off. The flag is set before the first await, so a second call in this tab ends here.
    if (this.isRunning || !this.saved.items.some(({ status }) => status === 'pending' || status === 'uploading'))
      return;
    this.isRunning = true;
    try {
      // Without network or session the items stay untouched and no attempt is used up.
      const isServed = (await isOnline()) && (await secureStorage.getAuthToken()) !== null;
      if (isServed) await withWebLock(`${UPLOAD_QUEUE_KEY}:run`, () => this.processPending());
      else console.info('[ImageUploadQueue] No network or session, skipping queue processing');
    } finally {
      this.isRunning = false;
    }
  }

  addListener(listener: (event: UploadEvent) => void): () => void {
    this.start();
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  destroy(): void {
    this.stopFollowingNetwork?.();
    this.stopFollowingNetwork = null;
    this.listeners.clear();
  }

  /** One attempt for each, also for those that are added meanwhile. */
  private async processPending(): Promise<void> {
    // No other tab is uploading now: such an attempt was cut off.
    await this.saved.change((items) =>
      items.map((item) => (item.status === 'uploading' ? { ...item, status: 'pending' } : item)),
    );
    // A failed item goes back to pending and would be found again at once; this set leaves its
    // next attempt to the timer.
    const tried = new Set<string>();
    const next = () => this.saved.items.find(({ id, status }) => status === 'pending' && !tried.has(id));
    for (let item = next(); item; item = next()) {
      tried.add(item.id);
      await this.processItem(item);
    }
  }

  private async processItem(item: UploadItem): Promise<void> {
    const { id } = item;
    await this.saved.update(id, { status: 'uploading', lastAttemptAt: nowIso(), ...NO_ERROR });
    this.tell({ id, status: 'uploading' });
    try {
      const { productId, mediaAssetId, makePrimary } = item;
      if (mediaAssetId) await attachMediaToProduct(productId, mediaAssetId, { confirmReuse: true, makePrimary });
      else {
        const uploaded = item.uploaded ?? (await uploadPhoto(item));
        // `update` changes nothing when the id has left the list, so a removal made during the
        // upload still shows in the check below.
        await this.saved.update(id, { uploaded });
        // The photo was deleted while it went up.
        if (!this.getUploadStatus(id)) return;
        await registerPhoto(item, uploaded);
      }
    } catch (error) {
      // Waiting for the product leaves `retryCount` alone, so it never uses up the attempts; only
      // `waits` grows.
      const failure = (await waitsForProduct(item, error))
        ? { ...WAITING, retryCount: item.retryCount, waits: (item.waits ?? 0) + 1 }
        : afterFailure(item, error);
      await this.saved.update(id, failure);
      this.tell({ id, status: failure.status, error: failure.error });
      // A product that the server has refused may never come.
      const waits = 'waits' in failure ? failure.waits : 1;
      // An ordinary failure waits 5 s after the first attempt and 10 s after the second. Waits for
      // a product double: 5, 10, 20, 40, 80, 160 s, and the seventh would be 320 s but is held to
      // 300.
      const delayMs = Math.min(LONGEST_DELAY_MS, RETRY_DELAY_MS * 2 ** (waits - 1) * Math.max(1, failure.retryCount));
      if (failure.status === 'pending') later(delayMs, () => this.processQueue());
      return;
    }
    await this.saved.update(id, { status: 'completed' });
    this.tell({ id, status: 'completed' });
    // Until then `firstTry` and `getUploadStatus` can still find it finished, while
    // `getUploadsForProduct` already leaves it out.
    later(COMPLETED_STAYS_MS, () => this.removeFromQueue(id));
  }

  private tell(event: UploadEvent): void {
    for (const listener of this.listeners) {
      // An error from a listener would otherwise break off `processItem` and with it the run for
      // the remaining photos.
      try {
        listener(event);
      } catch (error) {
        console.warn('[ImageUploadQueue] A listener failed:', error);
      }
    }
  }
}

const later = (ms: number, work: () => Promise<void>) => letProcessEnd(setTimeout(work, ms));

export const imageUploadQueue = new ImageUploadQueueService();
