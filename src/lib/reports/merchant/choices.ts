import { customRangeId, customRangeOf } from '../date-range-id';
import type { ReportAudience, ReportChannel } from './labels';
import { DEFAULT_PIVOT_COL_DIMS, DEFAULT_PIVOT_MEASURES, DEFAULT_PIVOT_ROW_DIMS } from './pivot/fields';
import {
  joinCollapsedGroups,
  type MerchantReportSavedView,
  type MerchantReportViewQuery,
  splitCollapsedGroups,
} from './preferences';
import { type MerchantReportQuery, REPORT_PRESETS, type ReportPreset } from './query';

// What somebody chose on a report of the organisation, as the screen holds it.

export interface ReportChoices {
  preset: ReportPreset;
  /** Both or neither; they take the place of the preset. */
  from: string | null;
  to: string | null;
  allDates: boolean;
  /** One outlet, on a report that shows a single one at a time. */
  outletId: string | null;
  /** Null is every outlet. */
  outletIds: readonly string[] | null;
  audience: ReportAudience | null;
  channel: ReportChannel | null;
  /** With the figures of the period before. */
  compare: boolean;
  agentId: string | null;
  rowDims: readonly string[];
  colDims: readonly string[];
  measures: readonly string[];
  fieldsHidden: boolean;
  collapsedGroups: readonly string[];
  savedAt: string | null;
}

interface Opened {
  reportId: string;
  initialAgentId?: string | null;
  isLocked?: boolean;
  sessionOutletId?: string | null;
}

const FIRST_PRESETS: Readonly<Record<string, ReportPreset>> = { field_agent_run: 'today', team_activity: 'thisWeek' };

const ALL_DATES_REPORT = 'field_visit_collections';

const mayShowAllDates = (reportId: string): boolean => reportId === ALL_DATES_REPORT;

/** The period that a report shows before anybody chooses one. */
export const firstPresetOf = (reportId: string): ReportPreset =>
  (Object.hasOwn(FIRST_PRESETS, reportId) && FIRST_PRESETS[reportId]) || 'thisMonth';

const firstChoices = ({ reportId, initialAgentId }: Opened): ReportChoices => ({
  preset: firstPresetOf(reportId),
  from: null,
  to: null,
  allDates: false,
  outletId: null,
  outletIds: null,
  audience: null,
  channel: null,
  compare: false,
  agentId: initialAgentId ?? null,
  rowDims: [...DEFAULT_PIVOT_ROW_DIMS],
  colDims: [...DEFAULT_PIVOT_COL_DIMS],
  measures: [...DEFAULT_PIVOT_MEASURES],
  fieldsHidden: false,
  collapsedGroups: [],
  savedAt: null,
});

const listOf = (text: string | undefined) => text?.split(',').filter(Boolean);

function savedOutlets({ store_ids, store_id }: MerchantReportViewQuery): string[] | null {
  const ids = [...new Set(store_ids?.split(',').map((id) => id.trim()))].filter(Boolean);
  if (ids.length > 0) return ids;
  return store_id ? [store_id] : null;
}

/** A report as it opens: as it was saved, or as it is at first. */
export function openingChoices(opened: Opened, view: MerchantReportSavedView | null): ReportChoices {
  const first = firstChoices(opened);
  if (view?.report_id !== opened.reportId) return first;
  const { query } = view;
  return {
    ...first,
    preset: query.preset ?? 'thisMonth',
    from: query.from ?? null,
    to: query.to ?? null,
    allDates: query.all_dates === true && mayShowAllDates(opened.reportId),
    outletIds: opened.isLocked ? (opened.sessionOutletId ? [opened.sessionOutletId] : null) : savedOutlets(query),
    audience: query.audience ?? null,
    channel: query.channel ?? null,
    compare: query.compare === true,
    agentId: first.agentId ?? query.agent_id ?? null,
    rowDims: listOf(query.row_dims) ?? first.rowDims,
    colDims: listOf(query.col_dims) ?? first.colDims,
    measures: listOf(query.measures) ?? first.measures,
    fieldsHidden: query.fields_hidden === true,
    collapsedGroups: splitCollapsedGroups(query.collapsed_groups ?? ''),
    savedAt: view.updated_at,
  };
}

const outletsIn = ({ outletId, outletIds }: ReportChoices) => ({
  store_id: outletId,
  store_ids: outletIds?.join(',') ?? '',
});

/** What is kept when somebody saves the view. At a till the outlets stay as the organisation's own view had them. */
export function viewQueryOf(
  choices: ReportChoices,
  lockedOver?: { earlier: MerchantReportSavedView | null },
): MerchantReportViewQuery {
  const { preset, from, to, allDates, audience, channel, compare, agentId, fieldsHidden } = choices;
  const { store_id = null, store_ids = '' } = lockedOver ? (lockedOver.earlier?.query ?? {}) : outletsIn(choices);
  return {
    preset,
    ...(from && to && { from, to }),
    all_dates: allDates,
    store_id,
    store_ids,
    audience,
    channel,
    compare,
    ...(agentId && { agent_id: agentId }),
    row_dims: choices.rowDims.join(','),
    col_dims: choices.colDims.join(','),
    measures: choices.measures.join(','),
    fields_hidden: fieldsHidden,
    collapsed_groups: joinCollapsedGroups(choices.collapsedGroups),
  };
}

/** What the server is asked. A report that is locked to an outlet names that one, whatever was chosen. */
export function reportQueryOf(
  reportId: string,
  choices: ReportChoices,
  lockedTo: string | null = null,
): MerchantReportQuery {
  const { preset, from, to, allDates, audience, channel, compare, agentId } = choices;
  const { rowDims, colDims, measures } = choices;
  return {
    ...(allDates ? { all_dates: true } : from && to ? { from, to } : { preset }),
    ...(lockedTo ? { store_id: lockedTo } : outletsIn(choices)),
    audience,
    channel,
    compare,
    ...(agentId && { agent_id: agentId }),
    ...(reportId === 'pivot_builder' && {
      row_dims: rowDims.join(','),
      col_dims: colDims.join(','),
      measures: measures.join(','),
    }),
  };
}

/** The period as the reports' frame names it. */
export function rangeIdOf({ preset, from, to, allDates }: ReportChoices): string {
  if (allDates) return 'all';
  return from && to ? customRangeId({ start: from, end: to }) : preset;
}

/** Nothing for a period that these reports don't know. */
export function choicesOfRange(rangeId: string): Partial<ReportChoices> {
  const days = customRangeOf(rangeId);
  if (days) return { from: days.start, to: days.end, allDates: false };
  if (rangeId === 'all') return { from: null, to: null, allDates: true };
  const preset = REPORT_PRESETS.find((known) => known === rangeId);
  return preset ? { preset, from: null, to: null, allDates: false } : {};
}
