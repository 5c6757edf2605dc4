/*
 * Gathers a snapshot of one sale and sends it as a diagnostic report. `gather` joins the timeline
 * figures, the local rows, the sync status and the app's details, and notes each read that fails
 * instead of giving up. `enforceBound` then drops parts, step by step, while the JSON is too long.
 * Only after that does the snapshot go out with the person's note.
 */
import { getVersionInfo } from '@/lib/diagnostics/version-info';
import type { OrderTimelineContext } from '@/lib/orders/timeline/records';
import { getReceiptPlatformLabel } from '@/lib/receipts/receipt-rules';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { buildOrderTimelineContextLocal } from '@/services/orders/timeline';
import { getPullStatusSnapshot } from '@/services/sync/outbox/owner-status';
import { useAuthStore } from '@/stores/auth-store';
import { type DiagnosticSubmitResult, submitDiagnosticReport } from '../diagnostics-report-service';
import { type CapturedRows, captureLocalRows } from './capture';
import { displayFromTimelineContext } from './display';

export const SALE_PROBLEM_SCHEMA_VERSION = 1;
/**
 * This is 204,800, held against the length of the snapshot's JSON text.
 */
export const MAX_PROBLEM_BYTES = 200 * 1024;

/**
 * A `context` that is passed in is used as it stands, which spares a second reading; `now` lets a
 * caller fix the time.
 */
interface SaleProblem {
  storeId: string;
  saleId: string;
  screen: { route: string; filters?: unknown; shown?: unknown };
  context?: OrderTimelineContext | null;
  currency?: string;
  now?: () => Date;
}

export async function reportSaleProblem(problem: SaleProblem, note: string): Promise<DiagnosticSubmitResult> {
  const snapshot = await buildSaleProblemSnapshot(problem);
  const { subject } = snapshot;
  return submitDiagnosticReport({
    storeId: problem.storeId,
    note,
    kind: 'sale_problem',
    subject,
    extraBundle: { problem: snapshot },
  });
}

/** What this device holds about a sale, for support: redacted and bounded. A part that can't be read is named, and left out. */
export const buildSaleProblemSnapshot = async (problem: SaleProblem): Promise<SaleProblemSnapshot> =>
  enforceBound(await gather(problem));

/**
 * Derived from `gather`, so the compiler holds the shedding steps to the shape that is really
 * built.
 */
export type SaleProblemSnapshot = Awaited<ReturnType<typeof gather>>;

async function gather({ storeId, saleId, screen, currency = 'GHS', now = () => new Date(), ...given }: SaleProblem) {
  const observedAt = now().toISOString();
  // The open outlet may differ from the one reported, so its name is used only when the ids match.
  const { selectedStore: outlet, user } = useAuthStore.getState();
  const errors: string[] = [];
  // Makes a catch handler for a named part. It returns null so that gathering goes on, and the
  // entry is cut to 240 characters with the part's name included.
  const failed = (part: string) => (error: unknown) => {
    errors.push(`${part}: ${error instanceof Error ? error.message : String(error)}`.slice(0, 240));
    return null;
  };
  // Null counts as not given, so the context is then built from the local database without writing
  // to it.
  const context =
    given.context ??
    (await buildOrderTimelineContextLocal(storeId, saleId, currency, { readOnly: true }).catch(failed('timeline')));
  // Stands in when the capture fails as a whole, so that later steps find lists and objects
  // instead of null.
  const nothing: CapturedRows = { local: {}, queue: [], deadLetters: [], truncated: {} };
  const rows = (await captureLocalRows(storeId, saleId).catch(failed('local rows'))) ?? nothing;
  const sync = await getPullStatusSnapshot().catch(failed('sync status'));
  const { version, buildNumber, channel, runtimeVersion, updateId } = getVersionInfo();
  const platform = { runtimeTarget: getRuntimeTarget(), platformLabel: getReceiptPlatformLabel() };
  return {
    schema_version: SALE_PROBLEM_SCHEMA_VERSION,
    observed_at: observedAt,
    subject: { type: 'sale', id: saleId },
    store: { id: storeId, name: outlet?.id === storeId ? outlet.name : null },
    user: { id: user?.id ?? null, role: outlet?.role ?? outlet?.member_role ?? user?.role ?? null },
    app: { version, buildNumber, channel, runtimeVersion, updateId, ...platform },
    screen: { route: screen.route, filters: screen.filters ?? null, shown: screen.shown ?? null },
    local: rows.local,
    queue: rows.queue,
    dead_letters: rows.deadLetters,
    sync,
    display: displayFromTimelineContext(context),
    screenshot: { captured: false, reason: 'not_supported_in_this_build' },
    truncated: rows.truncated,
    capture_errors: errors,
  };
}

/** What support misses least goes first. */
const SHEDDING: ((document: SaleProblemSnapshot) => Partial<SaleProblemSnapshot>)[] = [
  ({ local, truncated }) => ({
    local: { ...local, transaction_items: [], sale_items: [] },
    truncated: { ...truncated, items: true },
  }),
  ({ display }) => ({
    display: display && { ...display, timeline: display.timeline.slice(0, 15), timeline_truncated: true },
  }),
  ({ local, subject, truncated }) => {
    // Keeps only entries that name the sale directly, at most 50; the customer's other history
    // goes.
    const linked = local.credit_transactions?.filter((row) => row.transaction_id === subject.id) ?? [];
    return {
      local: { ...local, credit_transactions: linked.slice(0, 50) },
      truncated: { ...truncated, customer_ledger: true },
    };
  },
  ({ queue, truncated }) => ({ queue: queue.slice(0, 30), truncated: { ...truncated, queue: true } }),
  ({ local: { sales = [], transactions = [] }, truncated }) => ({
    local: { sales, transactions },
    truncated: { ...truncated, local: true },
  }),
];

/**
 * Measures before each step and stops as soon as the text fits. If 210,000 characters fall to
 * 150,000 without the items, the timeline and the ledger stay whole.
 */
function enforceBound(whole: SaleProblemSnapshot): SaleProblemSnapshot {
  let document = whole;
  for (const shed of SHEDDING) {
    if (JSON.stringify(document).length <= MAX_PROBLEM_BYTES) break;
    // The merge is shallow, so a step that changes one table must return `local` with the other
    // tables too, or they are lost.
    document = { ...document, ...shed(document) };
  }
  return document;
}
