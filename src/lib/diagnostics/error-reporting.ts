import { ERROR_REPORT_URL } from '@/constants/deployment';
import { parseUrl } from '@/lib/api/parse-url';
import { newId } from '@/lib/ids';
import { readInstalledApp } from '@/platform/app/installed-app';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { onUncaughtError } from '@/platform/app/uncaught-errors';
import { loggingService } from './logger';
import { redactObservabilityBreadcrumb, redactObservabilityEvent } from './redaction';

/**
 * Sends errors of devices in the field to the collector, each with a short trail of what happened before. Everything
 * passes the redaction first. Without a collector's address nothing is gathered and nothing is sent.
 */
export interface BreadcrumbInput {
  category: string;
  message: string;
  level?: 'info' | 'warning' | 'error';
  data?: Record<string, unknown>;
}

type Breadcrumb = BreadcrumbInput & { timestamp: number };
type Tags = Record<string, string>;

interface Collector {
  url: string;
  publicKey: string;
}

const MAX_BREADCRUMBS = 100;
const MAX_UNSENT = 20;

/** The collector takes reports at a fixed place below its address, whose last part is the project. */
export function parseCollectorUrl(address: string): Collector | null {
  const collector = parseUrl(address);
  if (!collector) return null;
  const { protocol, host, pathname, username } = collector;
  const projectStart = pathname.lastIndexOf('/') + 1;
  const base = `${protocol}//${host}${pathname.slice(0, projectStart)}`;
  return { url: `${base}api/${pathname.slice(projectStart)}/envelope/`, publicKey: username };
}

export interface StackFrame {
  function: string;
  filename: string;
  lineno: number;
  colno: number;
}

const FRAME = /^\s*(?:at )?(?:(.*?)\s*[(@])?(?:address at )?([^(@]+?):(\d+):(\d+)\)?$/;

/** The engines write their stacks in two ways; the collector wants the outermost call first. */
export function parseStack(stack: string | undefined): StackFrame[] {
  const frames = (stack ?? '').split('\n').flatMap((line) => {
    const [, name, filename = '', lineno, colno] = FRAME.exec(line) ?? [];
    return filename ? [{ function: name || '?', filename, lineno: Number(lineno), colno: Number(colno) }] : [];
  });
  return frames.reverse();
}

export class ErrorReporter {
  private readonly tags: Tags = { runtime: getRuntimeTarget() };
  private breadcrumbs: Breadcrumb[] = [];
  private readonly unsent: string[] = [];
  private sending = false;

  constructor(
    private readonly collector: Collector,
    private readonly release: string,
  ) {}

  setUserContext({ deviceId, storeId }: { deviceId?: string | null; storeId?: string | null }): void {
    if (deviceId) this.tags.deviceId = deviceId;
    if (storeId) this.tags.storeId = storeId;
  }

  addBreadcrumb({ category, message, level = 'info', data = {} }: BreadcrumbInput): void {
    const filled = Object.entries(data).filter(([, value]) => value != null);
    const breadcrumb = redactObservabilityBreadcrumb<Breadcrumb>({
      timestamp: Date.now() / 1000,
      category,
      message,
      level,
      ...(filled.length > 0 && { data: Object.fromEntries(filled) }),
    });
    this.breadcrumbs = [...this.breadcrumbs, breadcrumb].slice(-MAX_BREADCRUMBS);
  }

  capture(error: unknown, tags: Tags = {}): void {
    const thrown = error instanceof Error ? error : new Error(String(error));
    const eventId = newId().replaceAll('-', '');
    const event = redactObservabilityEvent({
      event_id: eventId,
      timestamp: Date.now() / 1000,
      platform: 'javascript',
      level: 'error',
      environment: 'production',
      release: this.release,
      tags: { ...this.tags, ...tags },
      breadcrumbs: this.breadcrumbs.map((breadcrumb) => ({ ...breadcrumb })),
      exception: {
        values: [{ type: thrown.name, value: thrown.message, stacktrace: { frames: parseStack(thrown.stack) } }],
      },
    });
    const head = { event_id: eventId, sent_at: new Date().toISOString() };
    this.unsent.push([head, { type: 'event' }, event].map((part) => JSON.stringify(part)).join('\n'));
    if (this.unsent.length > MAX_UNSENT) this.unsent.shift();
    void this.send();
  }

  /** Tills fail most where the network does: what couldn't be sent goes out with the next report. */
  private async send(): Promise<void> {
    if (this.sending) return;
    this.sending = true;
    const { url, publicKey } = this.collector;
    let report = this.unsent.shift();
    while (report) {
      try {
        await fetch(`${url}?sentry_version=7&sentry_key=${publicKey}`, { method: 'POST', body: report });
      } catch {
        this.unsent.unshift(report);
        break;
      }
      report = this.unsent.shift();
    }
    this.sending = false;
  }
}

let isInitialised = false;
let reporter: ErrorReporter | null = null;

export function initObservability(): void {
  if (isInitialised) return;
  isInitialised = true;
  const collector = parseCollectorUrl(ERROR_REPORT_URL);
  if (collector) {
    const { runningVersion, nativeVersion } = readInstalledApp();
    reporter = new ErrorReporter(collector, `qivo-pos@${runningVersion || nativeVersion || 'unknown'}`);
  }
  onUncaughtError((error) => {
    reporter?.capture(error);
    void loggingService.logError(error, 'Uncaught');
  });
  console.info('[Observability]', collector ? 'Error reporting is on' : 'No error collector is set');
}

/** Tags every later report. A value that isn't given leaves its tag as it was. */
export function setObservabilityUserContext(context: { deviceId?: string | null; storeId?: string | null }): void {
  reporter?.setUserContext(context);
}

export function addObservabilityBreadcrumb(breadcrumb: BreadcrumbInput): void {
  reporter?.addBreadcrumb(breadcrumb);
}

/** The tags belong to this one report. */
export function captureObservabilityException(error: unknown, tags?: Record<string, string>): void {
  reporter?.capture(error, tags);
}
