import { ERROR_REPORT_URL } from '@/constants/deployment';
import { onUncaughtError } from '@/platform/app/uncaught-errors';
import { loggingService } from './logger';

/**
 * Sends errors of devices in the field to the collector, each with a short trail of what happened before. Without a
 * collector's address nothing is loaded, gathered or sent.
 */
export interface BreadcrumbInput {
  category: string;
  message: string;
  level?: 'info' | 'warning' | 'error';
  data?: Record<string, unknown>;
}

type Collector = typeof import('./error-collector');

let isInitialised = false;
let loading: Promise<Collector | null> | null = null;

async function loadCollector(): Promise<Collector | null> {
  try {
    const collector = await import('./error-collector');
    collector.startCollector();
    return collector;
  } catch (error) {
    // Whoever has something to tell next asks for it again.
    loading = null;
    console.warn('[Observability] Error reporting could not be loaded', error);
    return null;
  }
}

/** What is told before the collector has loaded waits for it. */
async function tell(what: (collector: Collector) => unknown): Promise<void> {
  if (!isInitialised || !ERROR_REPORT_URL) return;
  loading ??= loadCollector();
  const collector = await loading;
  if (collector) await what(collector);
}

export function initObservability(): void {
  if (isInitialised) return;
  isInitialised = true;
  void tell(() => {});
  onUncaughtError((error, endsApplication) =>
    Promise.all([
      tell((collector) => collector.captureUncaught(error, endsApplication)),
      loggingService.logError(error, 'Uncaught'),
    ]),
  );
  console.info('[Observability]', ERROR_REPORT_URL ? 'Error reporting is on' : 'No error collector is set');
}

/** Tags every later report. A value that isn't given leaves its tag as it was. */
export function setObservabilityUserContext(context: { deviceId?: string | null; storeId?: string | null }): void {
  const { deviceId, storeId } = context;
  void tell(({ setTag }) => {
    if (deviceId) setTag('deviceId', deviceId);
    if (storeId) setTag('storeId', storeId);
  });
}

export function addObservabilityBreadcrumb({ category, message, level = 'info', data = {} }: BreadcrumbInput): void {
  const timestamp = Date.now() / 1000;
  const filled = Object.entries(data).filter(([, value]) => value != null);
  void tell(({ addBreadcrumb }) =>
    addBreadcrumb({
      timestamp,
      category,
      message,
      level,
      ...(filled.length > 0 && { data: Object.fromEntries(filled) }),
    }),
  );
}

/** The tags belong to this one report. */
export function captureObservabilityException(error: unknown, tags?: Record<string, string>): void {
  void tell((collector) => collector.capture(error, tags));
}
