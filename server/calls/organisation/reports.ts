/*
 * Answers three read-only calls: a catalogue of which reports each outlet offers its caller, a
 * report's data, and the same report as a CSV file. Data and export both run through `answerOf`,
 * which settles rights, outlets and period in that order and packs them into one scope. `addedUp`
 * hands that scope to the report's builder and adds counts and totals where the builder gave none.
 * A comparison repeats this last step with an earlier period, and only the data call cuts the rows
 * afterwards.
 */
import { formatCalendarYmd } from '../../../src/lib/dates/calendar-date';
import { listBusinessDates, tillBusinessRange } from '../../../src/lib/reports/business-range';
import {
  isCcReportId,
  isCurrentReport,
  type MerchantReportQuery,
  REPORT_PRESETS,
} from '../../../src/lib/reports/merchant/query';
import { findsInReport } from '../../../src/lib/reports/merchant/table/search';
import { tallyReport } from '../../../src/lib/reports/merchant/table/totals';
import { previousTillBusinessRange } from '../../../src/lib/reports/previous-range';
import { outletsAllowing, outletsOpenTo, signedIn } from '../../auth/access';
import type { StoreRow } from '../../data/rows';
import { inPortions, takeTurns } from '../../data/turns';
import { TextAnswer } from '../../http/api';
import { badRequest, forbidden, notFound } from '../../http/errors';
import { optionalText } from '../../http/input';
import { optionalDay, queryInput } from '../../http/query';
import type { Call, Router } from '../../http/router';
import { FISCAL_INBOX, REPORTS } from '../../reports';
import { reportFile } from '../../reports/file';
import { nameOfOutlet, type ReportAnswer, type ReportBuilder, type ReportScope, timezoneOf } from '../../reports/scope';
import type { Services } from '../../services';

/** A longer answer is cut and says so. Its totals count all rows, and its file has them. */
const MOST_ROWS = 5000;
/**
 * Looked up together as one list in `answerOf`. The outlets found decide where the scope lets
 * costs be seen.
 */
const SEES_COSTS = ['products:create', 'products:update', 'products:delete'];
/**
 * If one of these is among the totals and only some outlets may show costs, the coverage label has
 * to say so.
 */
const COSTS = ['estimated_cost_value_cents', 'estimated_cogs_cents', 'total_cost_cents', 'stock_value_cents'];
/** Any of them lets somebody see which reports there are. */
const READERS = ['sales:read', 'products:read', ...Object.values(REPORTS).map(({ permission }) => permission)];
/**
 * Serves both as the reason beside a locked catalogue entry and as the message of a refusal.
 */
const LOCKED = 'You need a manager permission to open this report.';

/** What the organisation's outlets sold, hold and are owed, for whoever may see each of them. */
export function merchantReportCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  routes.get('/merchants/:merchantId/reports/catalog', (call) => {
    const { user } = signedIn(services, call);
    const merchantId = String(call.params.merchantId);
    const seen = outletsOpenTo(services, call, merchantId, READERS);
    if (!seen.length) throw forbidden('You have no outlet in this organisation.');
    // Remembers the outlets of each right, so that many reports times many outlets cost one lookup
    // per right.
    const byRight = new Map<string, Set<string>>();
    const allows = (right: string, storeId: string) => {
      const ids = byRight.get(right) ?? new Set(outletsAllowing(store, user.id, merchantId, right).map(({ id }) => id));
      byRight.set(right, ids);
      return ids.has(storeId);
    };
    // The builder is dropped here, since the catalogue only describes a report. The key in
    // `REPORTS` becomes its id.
    const reports = Object.entries(REPORTS).map(([id, { build: _, ...about }]) => ({ id, ...about, surfaces: ['cc'] }));
    const withInbox = [...reports, { ...FISCAL_INBOX, surfaces: ['cc'] }];
    const outlets = seen.map((outlet) => {
      const lock = (permission: string) => [{ code: 'permission', message: LOCKED, lock: true, permission }];
      const hasEvat = store.get('fiscal_credentials', outlet.id)?.enabled === true;
      // As at the till, whoever may not open it doesn't see it.
      const showsInbox = hasEvat && allows(FISCAL_INBOX.permission, outlet.id);
      // A report that is not allowed stays in the list with its reason, and the answer below sorts
      // it into `exclusions`. The fiscal inbox is the exception, being left out altogether.
      const own = (showsInbox ? withInbox : reports).map((report) => {
        const enabled = allows(report.permission, outlet.id);
        return { ...report, enabled, reasons: enabled ? [] : lock(report.permission) };
      });
      return {
        store_id: outlet.id,
        store_name: nameOfOutlet(outlet),
        audiences: outlet.target ?? [],
        artifacts: own.filter(({ enabled }) => enabled),
        exclusions: own.filter(({ enabled }) => !enabled),
      };
    });
    return { outlets };
  });

  /** The chosen outlets among those allowed, of the first one's currency. */
  function chosenOutlets(call: Call, allowed: StoreRow[]) {
    const query = queryInput(call);
    // Both parameters count together: `store_ids` of "a, b" with `store_id` of "c" gives a, b and
    // c. Blank pieces are dropped, so sending neither leaves an empty list.
    const wanted = [optionalText(query, 'store_ids') ?? '', optionalText(query, 'store_id') ?? '']
      .join(',')
      .split(',')
      .map((id) => id.trim())
      .filter(Boolean);
    // Ids that are not allowed are passed over silently, and the call is refused only when nothing
    // is left. Without any ids, all allowed outlets are taken.
    const chosen = wanted.length ? allowed.filter(({ id }) => wanted.includes(id)) : allowed;
    if (!chosen.length) throw forbidden(LOCKED);
    // Amounts in different currencies can't be added up. The first outlet in the order of
    // `allowed`, not of the request, sets the currency, and the others are named in the coverage
    // label.
    const currency = chosen[0]?.currency_code;
    return {
      currency,
      outlets: chosen.filter((outlet) => outlet.currency_code === currency),
      leftOut: chosen.filter((outlet) => outlet.currency_code !== currency),
    };
  }

  // Does the work for both data and export. With `asFile` it takes only outlets with the export
  // right and sets no limit on rows.
  async function answerOf(call: Call, asFile = false) {
    const reportId = String(call.params.reportId);
    const report = isCcReportId(reportId) ? REPORTS[reportId] : undefined;
    if (!report?.build) throw notFound('There is no such report.');
    const { user } = signedIn(services, call);
    const merchantId = String(call.params.merchantId);
    const idsAllowing = (right: string | string[]) =>
      new Set(outletsAllowing(store, user.id, merchantId, right).map(({ id }) => id));
    const [exporting, staffed] = [idsAllowing('reports:export'), idsAllowing('reports:view_staff')];
    const costs = idsAllowing(SEES_COSTS);
    const query = queryInput(call) as MerchantReportQuery & Record<string, string>;
    // Each extra demand narrows the outlets instead of refusing the report: a file needs the
    // export right there, and a question about one agent needs the right to view staff.
    const allowed = outletsOpenTo(services, call, merchantId, report.permission).filter(
      ({ id }) => (!asFile || exporting.has(id)) && (!query.agent_id || staffed.has(id)),
    );
    if (!allowed.length) throw forbidden(LOCKED, { permission: asFile ? 'reports:export' : report.permission });
    const { outlets, leftOut, currency } = chosenOutlets(call, allowed);
    // One timezone serves the whole report, that of the first chosen outlet, so days begin and end
    // by its clock.
    const timezone = outlets[0] ? timezoneOf(store, outlets[0]) : undefined;
    const range = isCurrentReport(reportId) ? NO_PERIOD : rangeOf(query, timezone, now());
    const scope: ReportScope = {
      store,
      merchantId,
      outlets,
      from: range.from,
      to: range.to,
      query,
      // Costs are decided for each outlet, but staff for the report as a whole: a single outlet
      // without that right turns `maySeeStaff` off.
      maySeeCosts: (storeId) => costs.has(storeId),
      maySeeStaff: outlets.every(({ id }) => staffed.has(id)),
      isFound: query.search
        ? findsInReport(reportId, query.search, outlets.length === 1, String(currency ?? ''))
        : undefined,
      mostRows: asFile ? Number.POSITIVE_INFINITY : MOST_ROWS,
      pause: takeTurns(),
    };
    const { rows, ...further } = await addedUp(report.build, scope);
    const before = query.compare ? priorRange(range, timezone, now()) : null;
    // Same outlets, rights and search as the main run, with only `from` and `to` replaced.
    const prior = before && (await addedUp(report.build, { ...scope, ...before }));
    const names = outlets.length === 1 && outlets[0] ? nameOfOutlet(outlets[0]) : `${outlets.length} outlets`;
    const priced = outlets.filter(({ id }) => costs.has(id)).length;
    // With costs allowed at 2 of 3 outlets, the label gains ", costs of 2 only". At none or at all
    // three there is nothing partial to explain.
    const isPartlyPriced = priced > 0 && priced < outlets.length && COSTS.some((field) => field in further.totals);
    const pricedOnly = isPartlyPriced ? `, costs of ${priced} only` : '';
    const without = leftOut.length ? ` (without ${leftOut.map(nameOfOutlet).join(', ')}: another currency)` : '';
    // The order of the fields matters: what the builder returned is spread after the title,
    // currency and range, so a field of the same name there wins.
    return {
      report_id: reportId,
      title: report.title,
      currency,
      can_export: outlets.every(({ id }) => exporting.has(id)),
      range,
      coverage: { label: `${names}, ${report.isAsOfNow ? 'as of now' : periodLabel(range)}${pricedOnly}${without}` },
      included_outlets: outlets.map((outlet) => ({ store_id: outlet.id, store_name: nameOfOutlet(outlet) })),
      as_of: now().toISOString(),
      timezone,
      ...further,
      ...(before &&
        prior && { comparison: { kpis: prior.kpis ?? prior.totals, note: `Compared with ${periodLabel(before)}` } }),
      rows,
    };
  }

  routes.get('/merchants/:merchantId/reports/:reportId/data', async (call) => {
    const { rows, row_count = rows.length, ...answer } = await answerOf(call);
    // A `row_count` of 5000 is not marked as truncated, 5001 is. The count is taken before the
    // slice.
    return { ...answer, row_count, truncated: row_count > MOST_ROWS, rows: rows.slice(0, MOST_ROWS) };
  });

  routes.get('/merchants/:merchantId/reports/:reportId/export', async (call) => {
    const report = await answerOf(call, true);
    const { report_id, range } = report;
    // Without a period both dates are null and drop out, which leaves the report's id as the whole
    // name.
    const name = [report_id, range.from, range.to].filter(Boolean).join('_');
    return new TextAnswer('text/csv', await reportFile(report), `${name}.csv`);
  });
}

type Totals = NonNullable<ReportAnswer['totals']>;

/** With what its rows come to, of which an answer may show the first only. */
async function addedUp(build: ReportBuilder, scope: ReportScope): Promise<ReportAnswer & { totals: Totals }> {
  const answer = await build(scope);
  // A builder that gives both count and totals is taken at its word. Its rows are neither tallied
  // nor searched here, so `isFound` is then its own business.
  if (answer.row_count !== undefined && answer.totals) return { ...answer, totals: answer.totals };
  const tally = tallyReport();
  // Tallies all rows before the search narrows them. With 200 rows of which 3 match, `row_count`
  // is 200, `found_count` is 3 and the totals still cover 200.
  await inPortions(answer.rows, scope.pause, tally.add);
  const rows = scope.isFound ? answer.rows.filter(scope.isFound) : answer.rows;
  const counts = { row_count: answer.row_count ?? answer.rows.length, found_count: rows.length };
  // Totals from the builder come last and replace tallied ones of the same name.
  return { ...answer, ...counts, rows, totals: { ...tally.totals(), ...answer.totals } };
}

interface DateRange {
  from: string | null;
  to: string | null;
}

/**
 * `periodLabel` recognises this very object by identity. A copy with the same nulls would be
 * labelled "all dates" instead of "now".
 */
const NO_PERIOD = { preset: null, from: null, to: null };

function periodLabel(range: DateRange): string {
  const { from, to } = range;
  if (!from || !to) return range === NO_PERIOD ? 'now' : 'all dates';
  return from === to ? formatCalendarYmd(from) : `${formatCalendarYmd(from)} to ${formatCalendarYmd(to)}`;
}

/**
 * Gives null when the range lacks an end, as with all dates or a current report, and the answer
 * then has no comparison. Chosen dates have no preset, so they are passed on under a `custom:` key
 * made from both.
 */
function priorRange(
  { preset, from, to }: DateRange & { preset: string | null },
  timezone: string | undefined,
  now: Date,
) {
  if (!from || !to) return null;
  const days = { start: from, end: to, dates: listBusinessDates(from, to) };
  const { start, end } = previousTillBusinessRange(preset ?? `custom:${from}:${to}`, timezone, now, days);
  return { from: start, to: end };
}

/**
 * All dates win over chosen dates, and chosen dates over a preset.
 */
function rangeOf(query: MerchantReportQuery & Record<string, string>, timezone: string | undefined, now: Date) {
  if (query.all_dates) return { preset: 'all', from: null, to: null };
  const from = optionalDay(query, 'from');
  const to = optionalDay(query, 'to');
  // One date alone is refused rather than completed. The same day twice is a valid period of one
  // day.
  if (from || to) {
    if (!from || !to || from > to) throw badRequest('Choose a valid start and end date.');
    return { preset: null, from, to };
  }
  // An unknown or absent preset falls back to this month without an error.
  const preset = REPORT_PRESETS.find((known) => known === query.preset) ?? 'thisMonth';
  const { start, end } = tillBusinessRange(preset, timezone, now);
  return { preset, from: start, to: end };
}
