/*
 * Builds one rep's report for a range of dates and shapes it into rows and cells for display. The
 * assembly insists on a rep, counts workdays, Start days and ended visits inside the range, and
 * derives percentages and goals from them. The metric rows are made last, from those finished
 * figures. The cell builders read the same report, so they repeat no calculation, and money
 * becomes text through a formatter that the caller passes in.
 */
import { trimmedText } from '@/lib/values/words';
import {
  attendancePct,
  countDutyDays,
  countStoreWorkdays,
  derivePercentGoal,
  productivePct,
  visitsPct,
} from './workdays';

// A sales rep's own report: what they did against what was asked of them, and nobody else's figures.

export const FIELD_OWN_REPORT_COPY = {
  title: 'My reports',
  subtitle: 'Your visits, attendance, and visit-stamped money. No other Sales Reps.',
  startDay: 'Start day',
  endDay: 'End day',
} as const;

export const OWN_FIELDWORK_ROUTE = '/field-own-reports';
export const OWN_FIELDWORK_TITLE = 'Own fieldwork';
export const OWN_FIELDWORK_SCOPE_BADGE = 'You only';
export const OWN_FIELDWORK_EMPTY_TITLE = 'No own fieldwork yet';
export const OWN_FIELDWORK_EMPTY_HINT = 'Begin a visit and Start day to see your pack.';

export interface FieldOwnReportInput {
  agentUserId: string;
  /** Business dates, both included. */
  fromDate: string;
  toDate: string;
  /**
   * May hold repeats and days outside the range; counting removes both.
   */
  startDayDateKeys: readonly string[];
  /**
   * May reach beyond the range too, as the assembly filters by endedDate.
   */
  endedVisits: readonly { endedDate: string; productive: boolean }[];
  plannedStops: number;
  /** For when no stops were planned. */
  visitCountTarget: number | null;
  /**
   * Goals come in raw. An unusable one, such as -1, ends up as null in the report.
   */
  attendanceGoalPct: number | null;
  visitsGoalPct: number | null;
  productiveGoalPct: number | null;
  /**
   * The three money figures are passed on as given. Unlike visits and Start days they carry no
   * dates to filter by, so the caller must total them for the same rep and range.
   */
  vanSaleCents: number;
  bookedCents: number;
  collectedCents: number;
}

export interface FieldOwnMetricRow {
  id: string;
  label: string;
  actualLabel: string;
  goalLabel: string | null;
  hint: string;
}

export interface FieldOwnReport {
  agentUserId: string;
  fromDate: string;
  toDate: string;
  stops: number;
  productiveStops: number;
  /**
   * Always stops minus productiveStops, so the two parts add up to stops.
   */
  unproductiveStops: number;
  startDayCount: number;
  workdayCount: number;
  attendancePct: number;
  attendanceGoalPct: number | null;
  /**
   * Null when there are neither planned stops nor a target to measure against. That differs from
   * 0, which means that no visit was made.
   */
  visitsPct: number | null;
  visitsGoalPct: number | null;
  productivePct: number;
  productiveGoalPct: number | null;
  vanSaleCents: number;
  bookedCents: number;
  collectedCents: number;
  metrics: FieldOwnMetricRow[];
}

/**
 * Gets cents and returns the text to show.
 */
type Money = (cents: number) => string;

export const ownReportAgentId = (userId: string | null | undefined): string | null => trimmedText(userId);

/** Never everybody's figures, should the rep be unknown. */
export function requireReportAgent(userId: string | null | undefined): string {
  const agent = ownReportAgentId(userId);
  // A blank id counts as unknown too: ' ' is trimmed away and ends here.
  if (!agent) throw new Error('OWN_REPORT_AGENT_REQUIRED');
  return agent;
}

/**
 * Only null becomes a dash; a real 0 still reads "0%".
 */
export const formatOwnFieldworkPct = (pct: number | null): string => (pct === null ? '—' : `${pct}%`);
export const formatOwnFieldworkGoal = (goal: number | null): string | null => (goal === null ? null : `Goal ${goal}%`);
export const formatOwnFieldworkDuty = (startDays: number, workdays: number): string => `${startDays} / ${workdays}`;
export const formatOwnFieldworkProductive = (productive: number, stops: number): string => `${productive} / ${stops}`;

/**
 * Without a figure or a goal there is nothing to judge. Reaching the goal exactly is a success: 90
 * against 90 succeeds, 20.8 against 20.9 warns.
 */
export function ownFieldworkGoalTone(actual: number | null, goal: number | null): 'neutral' | 'success' | 'warning' {
  if (actual === null || goal === null) return 'neutral';
  return actual >= goal ? 'success' : 'warning';
}

/**
 * Throws OWN_REPORT_AGENT_REQUIRED for a blank rep, before anything is counted.
 */
export function assembleFieldOwnReport(input: FieldOwnReportInput, money: Money): FieldOwnReport {
  const { fromDate, toDate, vanSaleCents, bookedCents, collectedCents } = input;
  const agentUserId = requireReportAgent(input.agentUserId);
  const workdayCount = countStoreWorkdays(fromDate, toDate);
  // Several starts on one day count once: seven keys with one repeat and one from the month before
  // give 5.
  const startDayCount = countDutyDays(input.startDayDateKeys, fromDate, toDate);
  // Dates are compared as text, which orders them rightly only while all are written as
  // YYYY-MM-DD. Both ends are included.
  const ended = input.endedVisits.filter(({ endedDate }) => endedDate >= fromDate && endedDate <= toDate);
  // Both counts come from the filtered visits, so productiveStops can't exceed stops.
  const [stops, productiveStops] = [ended.length, ended.filter(({ productive }) => productive).length];
  const report = {
    ...{ agentUserId, fromDate, toDate, stops, productiveStops, unproductiveStops: stops - productiveStops },
    ...{ startDayCount, workdayCount, vanSaleCents, bookedCents, collectedCents },
    attendancePct: attendancePct(startDayCount, workdayCount),
    attendanceGoalPct: derivePercentGoal(input.attendanceGoalPct),
    visitsPct: visitsPct(stops, input.plannedStops, input.visitCountTarget),
    visitsGoalPct: derivePercentGoal(input.visitsGoalPct),
    productivePct: productivePct(productiveStops, stops),
    productiveGoalPct: derivePercentGoal(input.productiveGoalPct),
  };
  // The rows are built from the finished report and not from the input, so their labels show the
  // cleaned goals and the same counts as the fields.
  return { ...report, metrics: metricsOf(report, money) };
}

/**
 * Order matters to whoever shows or tests the rows by position. Stops and money have no goal, so
 * their goalLabel is null.
 */
const metricsOf = (report: Omit<FieldOwnReport, 'metrics'>, money: Money): FieldOwnMetricRow[] => [
  {
    id: 'stops',
    label: 'Stops',
    actualLabel: String(report.stops),
    goalLabel: null,
    hint: 'Ended visits (Begin / End visit) in this range.',
  },
  {
    id: 'productive',
    label: 'Productive vs unproductive',
    actualLabel: `${report.productiveStops} productive · ${report.unproductiveStops} unproductive`,
    goalLabel: formatOwnFieldworkGoal(report.productiveGoalPct),
    hint: 'Productive = commercial, activity, or cheque. Else no-sale.',
  },
  {
    id: 'attendance',
    label: 'Attendance vs target',
    actualLabel: `${formatOwnFieldworkPct(report.attendancePct)} (${report.startDayCount} Start day / ${report.workdayCount} workdays)`,
    goalLabel: formatOwnFieldworkGoal(report.attendanceGoalPct),
    hint: 'Duty days with a Start day ÷ store workdays (default Mon–Sat Accra).',
  },
  {
    id: 'visits_pct',
    label: 'Visits % vs target',
    actualLabel: formatOwnFieldworkPct(report.visitsPct),
    goalLabel: formatOwnFieldworkGoal(report.visitsGoalPct),
    hint: 'Ended visits ÷ planned route stops. No route → visit-count target if set.',
  },
  {
    id: 'sales',
    label: 'Own sales / orders / collections',
    actualLabel: `Van ${money(report.vanSaleCents)} · Booked ${money(report.bookedCents)} · Collected ${money(report.collectedCents)}`,
    goalLabel: null,
    hint: 'Visit-stamped van sales, booked orders, and collections for you only.',
  },
];

/**
 * One figure as a small tile; goalLabel is null where no goal applies.
 */
export interface OwnFieldworkCell {
  key: string;
  label: string;
  value: string;
  goalLabel: string | null;
  tone: 'neutral' | 'success' | 'warning';
}

/**
 * The starting point of each cell: no goal and a neutral tone, which measured() may replace.
 */
const plain = (key: string, label: string, value: string): OwnFieldworkCell => ({
  ...{ key, label, value },
  goalLabel: null,
  tone: 'neutral',
});

/**
 * The spread comes first so that the goal and tone override the plain ones. The actual value is
 * passed separately, because the cell holds only its text: "9 / 10" is judged as 90.
 */
const measured = (cell: OwnFieldworkCell, actual: number | null, goal: number | null): OwnFieldworkCell => ({
  ...cell,
  goalLabel: formatOwnFieldworkGoal(goal),
  tone: ownFieldworkGoalTone(actual, goal),
});

/**
 * Productive shows the count but is judged by its percentage, while attendance shows the
 * percentage that it is judged by.
 */
export const ownFieldworkScoreCells = (report: FieldOwnReport): OwnFieldworkCell[] => [
  plain('stops', 'Stops', String(report.stops)),
  measured(
    plain('productive', 'Productive', formatOwnFieldworkProductive(report.productiveStops, report.stops)),
    report.productivePct,
    report.productiveGoalPct,
  ),
  measured(
    plain('attendance', 'Attendance', formatOwnFieldworkPct(report.attendancePct)),
    report.attendancePct,
    report.attendanceGoalPct,
  ),
];

/**
 * Start days stay neutral here, as attendance is judged among the score cells.
 */
export const ownFieldworkDutyCells = (report: FieldOwnReport): OwnFieldworkCell[] => [
  measured(
    plain('visits', 'Visits %', formatOwnFieldworkPct(report.visitsPct)),
    report.visitsPct,
    report.visitsGoalPct,
  ),
  plain('duty', 'Start days', formatOwnFieldworkDuty(report.startDayCount, report.workdayCount)),
];

/**
 * These take the formatter again, since the report keeps its money in cents.
 */
export const ownFieldworkMoneyCells = (report: FieldOwnReport, money: Money): OwnFieldworkCell[] => [
  plain('van', 'Van', money(report.vanSaleCents)),
  plain('booked', 'Booked', money(report.bookedCents)),
  plain('collected', 'Collected', money(report.collectedCents)),
];
