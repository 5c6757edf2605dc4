import { QUEUE_CONFIG, STORAGE_KEYS } from '@/constants/printing';
import { isWaitingJob, type PrintJob } from '@/lib/printing/printer';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { letProcessEnd } from '@/platform/app/let-process-end';
import { keyValueStore } from '@/platform/storage/key-value';
import { onKeysChangedElsewhere, withSharedKeys } from '@/platform/storage/shared-keys';
import { withWebLock } from '@/platform/tabs/web-lock';
import { usePrinterStore } from '@/stores/printer-store';
import { printerEvents } from './events';

/** `isAway`: the printer wasn't reached, so the job itself has not been tried. */
export interface JobOutcome {
  success: boolean;
  error?: string;
  isAway?: boolean;
}

type PrintHandler = (job: PrintJob) => Promise<JobOutcome>;
type JobOptions = Partial<Pick<PrintJob, 'printerId' | 'narrow' | 'type' | 'priority' | 'metadata'>>;

const RUN_DELAY_MS = 1000;
const FINISHED_KEPT_MS = 3_600_000;
const RANKS = { high: 0, normal: 1, low: 2 };

const AS_NEW = { status: 'pending', attempts: 0, lastError: undefined, lastAttemptAt: undefined } as const;

const isJob = (value: unknown): value is PrintJob =>
  isRecord(value) && typeof value.id === 'string' && typeof value.data === 'string';

const isFinished = ({ status }: PrintJob) => status === 'completed' || status === 'cancelled';
const ageOf = (job: PrintJob) => Date.now() - job.createdAt;

function hasWaited(times: number, since: number): boolean {
  const wait = Math.min(QUEUE_CONFIG.INITIAL_RETRY_DELAY * 2 ** (times - 1), QUEUE_CONFIG.MAX_RETRY_DELAY);
  // A clock that was set back must not keep a receipt waiting.
  return times === 0 || Math.abs(Date.now() - since) >= wait;
}

/**
 * The jobs that didn't reach a printer at once. All tabs share them: each change starts from what is stored, and only
 * the tab that holds the run's lock prints.
 */
class PrintQueueService {
  private jobs: PrintJob[] = [];
  private handler: PrintHandler | null = null;
  private isPrinterReady: (job: PrintJob) => boolean = () => false;
  private running: Promise<void> | null = null;
  private isScheduled = false;
  /** By the printers that jobs name: how often one was missed in a row. All its jobs wait together for the next try. */
  private away = new Map<string | undefined, { times: number; since: number }>();
  /** The last save failed: what is stored is older than what is here. */
  private isUnsaved = false;
  /** The text that was last read or written. The queue is looked at every second while jobs wait, and seldom differs. */
  private stored: string | null = null;

  /** A job whose printer is ready skips its wait: it may have failed in a tab that has no link to that printer. */
  setPrintHandler(handler: PrintHandler, isPrinterReady = this.isPrinterReady): void {
    this.handler = handler;
    this.isPrinterReady = isPrinterReady;
  }

  /** Takes up what earlier runs of the application, and other tabs, have left. */
  async start(): Promise<void> {
    // It only reads, so nothing has to spread: a tab that was frozen takes up hundreds of changes at once.
    const takeUp = () => withWebLock(STORAGE_KEYS.PRINT_QUEUE, () => this.load()).then(() => this.scheduleRun());
    onKeysChangedElsewhere([STORAGE_KEYS.PRINT_QUEUE], takeUp);
    await takeUp();
  }

  async addJob(data: string, { printerId, narrow, type = 'receipt', priority = 'normal', metadata }: JobOptions = {}) {
    const job: PrintJob = {
      id: `job_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`,
      printerId,
      data,
      narrow,
      type,
      priority,
      status: 'pending',
      createdAt: Date.now(),
      attempts: 0,
      maxAttempts: QUEUE_CONFIG.MAX_RETRY_ATTEMPTS,
      metadata,
    };
    await this.change(() => {
      const isFull = () => this.jobs.length >= QUEUE_CONFIG.MAX_QUEUE_SIZE;
      if (isFull()) this.jobs = this.jobs.filter((other) => !isFinished(other) || ageOf(other) <= FINISHED_KEPT_MS);
      if (isFull()) throw new Error('Print queue is full. Please wait for jobs to complete.');
      this.jobs.push(job);
    });
    console.log('[PrintQueue] Job added:', job.id, 'Priority:', priority);
    this.announce();
    this.scheduleRun();
    return job;
  }

  async cancelJob(id: string): Promise<boolean> {
    const job = await this.changeJob(id, ({ status }) => (status === 'printing' ? null : { status: 'cancelled' }));
    if (job) this.announce();
    return job !== null;
  }

  async retryJob(id: string): Promise<boolean> {
    const job = await this.changeJob(id, ({ status }) => (status === 'failed' ? AS_NEW : null));
    if (job) this.scheduleRun();
    return job !== null;
  }

  /**
   * A person asks: every job that isn't on paper is tried now, also one that has used up its attempts. A printer that is
   * back takes over the jobs of those that aren't.
   */
  async retryAll(printerId?: string): Promise<void> {
    await this.running;
    this.away.clear();
    await this.change(() => {
      this.jobs = this.jobs.map((job) => {
        if (!isWaitingJob(job) && job.status !== 'failed') return job;
        const isTakenOver = printerId !== undefined && !this.isPrinterReady(job);
        return { ...job, ...AS_NEW, ...(isTakenOver && { printerId }) };
      });
    });
    await this.processQueue();
  }

  clearCompletedJobs(): Promise<number> {
    return this.change(() => {
      const count = this.jobs.filter(isFinished).length;
      this.jobs = this.jobs.filter((job) => !isFinished(job));
      return count;
    });
  }

  async clearAllJobs(): Promise<void> {
    await this.change(() => {
      this.jobs = [];
    });
    this.announce();
  }

  /** One run over the waiting jobs. Whoever asks during a run waits for that one. */
  processQueue(): Promise<void> {
    const { handler } = this;
    if (!handler) {
      console.warn('[PrintQueue] No print handler set');
      return Promise.resolve();
    }
    this.running ??= withWebLock('pos-print-run', () => this.run(handler)).finally(() => {
      this.running = null;
      this.scheduleRun();
    });
    return this.running;
  }

  getJob(id: string): PrintJob | undefined {
    return this.jobs.find((job) => job.id === id);
  }

  getAllJobs(): PrintJob[] {
    return [...this.jobs].sort((a, b) => RANKS[a.priority] - RANKS[b.priority] || a.createdAt - b.createdAt);
  }

  getPendingJobs(): PrintJob[] {
    return this.getAllJobs().filter(isWaitingJob);
  }

  getPendingCount(): number {
    return this.jobs.filter(isWaitingJob).length;
  }

  /** Something is on its way to this printer already, which the queue tries again and again. */
  hasJobsFor(printerId: string): boolean {
    return this.jobs.some((job) => job.printerId === printerId && (isWaitingJob(job) || job.status === 'printing'));
  }

  getStats() {
    const count = (status: PrintJob['status']) => this.jobs.filter((job) => job.status === status).length;
    return {
      total: this.jobs.length,
      pending: this.getPendingCount(),
      completed: count('completed'),
      failed: count('failed'),
      cancelled: count('cancelled'),
    };
  }

  private async run(handler: PrintHandler): Promise<void> {
    await this.change(() => {
      // Nobody else prints while this lock is held, so whoever began such a job is gone.
      this.jobs = this.jobs.map((job) => (job.status === 'printing' ? { ...job, status: 'queued' } : job));
    });
    for (const job of this.getPendingJobs()) {
      if (this.isDue(job) || this.isPrinterReady(job)) await this.attempt(job.id, handler);
    }
  }

  private isDue({ printerId, attempts, lastAttemptAt = 0 }: PrintJob): boolean {
    const { times, since } = this.away.get(printerId) ?? { times: 0, since: 0 };
    return hasWaited(times, since) && hasWaited(attempts, lastAttemptAt);
  }

  private async attempt(jobId: string, handler: PrintHandler): Promise<void> {
    const startedAt = Date.now();
    const job = await this.changeJob(jobId, (stored) =>
      isWaitingJob(stored) ? { status: 'printing', attempts: stored.attempts + 1, lastAttemptAt: startedAt } : null,
    );
    if (!job) return;
    const printerId = job.printerId ?? 'default';
    printerEvents.emit({ type: 'print_started', printerId, data: { jobId } });

    const { success, error, isAway }: JobOutcome = await handler(job).catch((thrown) => ({
      success: false,
      error: messageOr(thrown, 'Unknown error'),
    }));
    if (!isAway) this.away.delete(job.printerId);
    if (success) {
      await this.changeJob(jobId, () => ({ status: 'completed' }));
      printerEvents.emit({ type: 'print_completed', printerId, data: { jobId, duration: Date.now() - startedAt } });
    } else if (isAway) {
      const times = (this.away.get(job.printerId)?.times ?? 0) + 1;
      this.away.set(job.printerId, { times, since: Date.now() });
      await this.changeJob(jobId, () => ({ status: 'queued', lastError: error, attempts: job.attempts - 1 }));
    } else if (job.attempts < job.maxAttempts) {
      await this.changeJob(jobId, () => ({ status: 'queued', lastError: error }));
      console.warn('[PrintQueue] Job will retry:', jobId, 'Attempt:', job.attempts);
    } else {
      await this.changeJob(jobId, () => ({ status: 'failed', lastError: error }));
      console.error('[PrintQueue] Job failed permanently:', jobId, error);
      printerEvents.emit({ type: 'print_failed', printerId, data: { jobId, error: error || 'Print failed' } });
    }
    this.announce();
  }

  private scheduleRun(): void {
    // A job that another tab is printing is watched too: that tab may be closed before it is done.
    if (this.isScheduled || !this.jobs.some((job) => isWaitingJob(job) || job.status === 'printing')) return;
    this.isScheduled = true;
    letProcessEnd(
      setTimeout(() => {
        this.isScheduled = false;
        void this.processQueue();
      }, RUN_DELAY_MS),
    );
  }

  private announce(): void {
    const data = { queueSize: this.jobs.length, pendingCount: this.getPendingCount() };
    printerEvents.emit({ type: 'queue_updated', data });
  }

  /** The job as it is afterwards; null when it is gone, or the edit leaves it alone. */
  private changeJob(id: string, edit: (job: PrintJob) => Partial<PrintJob> | null): Promise<PrintJob | null> {
    return this.change(() => {
      const job = this.getJob(id);
      const changes = job && edit(job);
      if (!changes) return null;
      const changed = { ...job, ...changes };
      this.jobs = this.jobs.map((other) => (other === job ? changed : other));
      return changed;
    });
  }

  private change<T>(edit: () => T): Promise<T> {
    return withSharedKeys(STORAGE_KEYS.PRINT_QUEUE, async () => {
      await this.load();
      const result = edit();
      await this.save();
      return result;
    });
  }

  private async load(): Promise<void> {
    if (this.isUnsaved) return;
    try {
      const text = (await keyValueStore.getItem(STORAGE_KEYS.PRINT_QUEUE)) ?? '[]';
      if (text === this.stored) return;
      const list: unknown = JSON.parse(text);
      this.jobs = Array.isArray(list) ? list.filter(isJob) : [];
      this.stored = text;
    } catch (error) {
      console.error('[PrintQueue] Failed to load queue:', error);
    } finally {
      const before = usePrinterStore.getState().jobs;
      this.jobs = this.jobs.filter((job) => ageOf(job) <= QUEUE_CONFIG.JOB_EXPIRY_TIME);
      if (before.length !== this.jobs.length || this.jobs.some((job) => !before.includes(job))) this.publish();
    }
  }

  private async save(): Promise<void> {
    const text = JSON.stringify(this.jobs);
    if (text === this.stored && !this.isUnsaved) return;
    try {
      await keyValueStore.setItem(STORAGE_KEYS.PRINT_QUEUE, text);
      this.stored = text;
      this.isUnsaved = false;
    } catch (error) {
      this.isUnsaved = true;
      console.error('[PrintQueue] Failed to save queue:', error);
    }
    this.publish();
  }

  private publish(): void {
    usePrinterStore.setState({ jobs: this.getAllJobs() });
  }
}

export const printQueue = new PrintQueueService();
