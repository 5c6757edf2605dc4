import type { Breadcrumb } from '@sentry/browser';
import type { OfflineStore } from '@sentry/core';
import { ERROR_REPORT_URL } from '@/constants/deployment';
import { readInstalledApp } from '@/platform/app/installed-app';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { keyValueStore } from '@/platform/storage/key-value';
import { withSharedKeys } from '@/platform/storage/shared-keys';
import { redactObservabilityBreadcrumb, redactObservabilityEvent } from './redaction';
import * as kit from './sentry';

export { addBreadcrumb, setTag } from './sentry';

const UNSENT_KEY = 'unsent-error-reports';
const MOST_UNSENT = 20;

/** Nobody's sessions are followed, and uncaught errors come from `onUncaughtError`, on every target alike. */
const LEFT_OUT = ['BrowserSession', 'BrowserApiErrors', 'GlobalHandlers'];

export function startCollector(): void {
  const { runningVersion, nativeVersion } = readInstalledApp();
  kit.init({
    dsn: ERROR_REPORT_URL,
    environment: 'production',
    release: `qivo-pos@${runningVersion || nativeVersion || 'unknown'}`,
    tracesSampleRate: 0,
    sendClientReports: false,
    // Rules go by the browser's own words for a lost connection.
    enhanceFetchErrorMessages: false,
    dataCollection: { userInfo: false, cookies: false, urlQueryParams: false },
    beforeSend: redactObservabilityEvent,
    beforeBreadcrumb: (breadcrumb) => redactObservabilityBreadcrumb(withoutLoggedData(breadcrumb)),
    integrations: (defaults) => [
      ...defaults.filter(({ name }) => !LEFT_OUT.includes(name)),
      // What is pressed is often a customer's name.
      kit.breadcrumbsIntegration({ dom: false }),
    ],
    transport: (options) =>
      kit.makeOfflineTransport(makeTransport)({ ...options, createStore: () => unsentReports, flushAtStartup: true }),
  });
  kit.setTag('runtime', getRuntimeTarget());
}

/** A line of the console begins with our own words. What follows can be a customer's row: only errors are taken along. */
function withoutLoggedData(breadcrumb: Breadcrumb): Breadcrumb {
  if (breadcrumb.category !== 'console') return breadcrumb;
  const { data, ...line } = breadcrumb;
  const logged: unknown[] = data?.arguments ?? [];
  const told = logged.filter((value, at) => value instanceof Error || (at === 0 && typeof value === 'string'));
  return { ...line, message: told.join(' ') };
}

/** The tags belong to this one report. */
export function capture(error: unknown, tags?: Record<string, string>): void {
  kit.captureException(asError(error), { tags });
}

const asError = (thrown: unknown) => (thrown instanceof Error ? thrown : new Error(String(thrown)));

/** An application that ends has no time for a slow line: what hasn't arrived by then is kept. */
const LAST_MOMENT_MS = 1500;
let lastMoment: Promise<never> | undefined;

/** Where the application is about to end, answers when the report has arrived or is kept for the next start. */
export async function captureUncaught(error: unknown, endsApplication: boolean): Promise<void> {
  if (endsApplication) {
    lastMoment = new Promise((_, giveUp) => {
      setTimeout(() => giveUp(new Error('The application ends')), LAST_MOMENT_MS);
    });
    lastMoment.catch(() => {
      lastMoment = undefined;
    });
  }
  const id = kit.captureException(asError(error), { mechanism: { type: 'uncaught', handled: false } });
  if (!endsApplication) return;
  await new Promise<void>((resolve) => {
    kit.getClient()?.on('afterSendEvent', ({ event_id }) => event_id === id && resolve());
  });
}

function makeTransport(
  options: Parameters<typeof kit.makeFetchTransport>[0],
): ReturnType<typeof kit.makeFetchTransport> {
  const transport = kit.makeFetchTransport(options);
  return {
    ...transport,
    send: (envelope) => Promise.race([transport.send(envelope), ...(lastMoment ? [lastMoment] : [])]),
  };
}

/** Tills fail most where the network does. */
const unsentReports: OfflineStore = {
  push: (report) => changeUnsent((reports) => void reports.push(kit.serializeEnvelope(report) as string)),
  unshift: (report) => changeUnsent((reports) => void reports.unshift(kit.serializeEnvelope(report) as string)),
  async shift() {
    // A device without room to write would otherwise report that, too, after each report.
    const report = await changeUnsent((reports) => reports.shift()).catch(() => undefined);
    return report ? kit.parseEnvelope(report) : undefined;
  },
};

function changeUnsent<T>(change: (reports: string[]) => T): Promise<T> {
  return withSharedKeys(UNSENT_KEY, async () => {
    const before = (await keyValueStore.getItem(UNSENT_KEY)) ?? '[]';
    const reports: string[] = JSON.parse(before);
    const result = change(reports);
    const after = JSON.stringify(reports.slice(-MOST_UNSENT));
    if (after !== before) await keyValueStore.setItem(UNSENT_KEY, after);
    return result;
  });
}
