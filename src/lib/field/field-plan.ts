/*
 * Converts a manager's plan between stored numbers and typed text, in both directions. Team and
 * rep goals become a GoalsForm and return through formToGoals; teamTargetsRequest compares the
 * forms with those loaded and builds a request from the changed ones. Focus products become
 * drafts, typed in packs or in money, and focusPayloads turns them back into base units or cents.
 * Bad input comes back as 'invalid' or as a sentence to show, not as an exception.
 */
import {
  baseQtyFromDisplay,
  displayQtyFromBase,
  findSellableUom,
  type SellableUom,
} from '@/lib/quantities/sellable-units';
import {
  centsToMajorInput,
  type FieldGoals,
  parseGoalInput,
  parseMoneyGoalInput,
  parsePctGoalInput,
} from './goal-inputs';

// What a manager plans for the sales reps: the month's goals, the products to push, and the routes.

export const FIELD_PLAN_TABS = [
  { key: 'targets', label: 'Team targets' },
  { key: 'products', label: 'Product targets' },
  { key: 'routes', label: 'Route targets' },
] as const;
export type FieldPlanTab = (typeof FIELD_PLAN_TABS)[number]['key'];

export const FIELD_PLAN_ROUTE_SCOPES = [
  { key: 'week', label: 'Default week' },
  { key: 'date', label: 'Specific date' },
] as const;
export type FieldPlanRouteScope = (typeof FIELD_PLAN_ROUTE_SCOPES)[number]['key'];

export const FIELD_PLAN_PRODUCT_METRICS = [
  { key: 'units', label: 'Units' },
  { key: 'revenue', label: 'Revenue' },
] as const;

export const FIELD_PLAN_MAX_FOCUS = 5;
export const FIELD_PLAN_DENIED_COPY =
  'Setting team, product, and route targets needs the Sales Reps manage permission. Ask an owner or manager to update your job.';
export const FIELD_PLAN_OFFLINE_COPY = 'You are offline. Team Ops is saved on the server, so connect before editing.';

export const fieldPlanOverrideBadge = (isEmpty: boolean) =>
  isEmpty ? ({ label: 'Team default', tone: 'neutral' } as const) : ({ label: 'Override', tone: 'primary' } as const);

export const fieldPlanStopTitle = (count: number): string => (count === 0 ? 'No stops yet' : `${count} stops in order`);

export const fieldPlanFocusSlotsLabel = (count: number): string =>
  count === 1 ? 'One slot left on the grid.' : `${count} slots left on the grid.`;

/** The goals as they are typed. */
export interface GoalsForm {
  sales: string;
  visits: string;
  newShops: string;
  attendancePct: string;
  visitsPct: string;
  productivePct: string;
}

/**
 * Also stands for a rep who had no override when the forms are compared.
 */
export const EMPTY_GOALS_FORM: GoalsForm = {
  sales: '',
  visits: '',
  newShops: '',
  attendancePct: '',
  visitsPct: '',
  productivePct: '',
};

/**
 * No goal is blank and a goal of zero is '0'; the two must stay apart, since a blank is sent as
 * null.
 */
const textOf = (goal: number | null) => (goal === null ? '' : String(goal));

export function goalsToForm(goals: FieldGoals | null | undefined): GoalsForm {
  // A copy, so that a caller who changes the form does not change the shared empty one.
  if (!goals) return { ...EMPTY_GOALS_FORM };
  return {
    sales: centsToMajorInput(goals.sales_cents),
    visits: textOf(goals.visits),
    newShops: textOf(goals.new_customers),
    attendancePct: textOf(goals.attendance_pct),
    visitsPct: textOf(goals.visits_pct),
    productivePct: textOf(goals.productive_pct),
  };
}

/**
 * One bad field rejects the whole form, so a caller never gets half of the goals. A blank field is
 * no error and gives null.
 */
export function formToGoals(form: GoalsForm): FieldGoals | 'invalid' {
  const sales = parseMoneyGoalInput(form.sales);
  const visits = parseGoalInput(form.visits);
  const newShops = parseGoalInput(form.newShops);
  const attendance = parsePctGoalInput(form.attendancePct);
  const visited = parsePctGoalInput(form.visitsPct);
  const productive = parsePctGoalInput(form.productivePct);
  // Compared with the word itself because null and 0 are proper results and would fail a plain
  // truth test.
  if (sales === 'invalid' || visits === 'invalid' || newShops === 'invalid') return 'invalid';
  if (attendance === 'invalid' || visited === 'invalid' || productive === 'invalid') return 'invalid';
  return {
    ...{ sales_cents: sales, visits, new_customers: newShops },
    ...{ attendance_pct: attendance, visits_pct: visited, productive_pct: productive },
  };
}

export const formIsEmpty = (form: GoalsForm): boolean => Object.values(form).every((text) => text.trim() === '');

/**
 * Compares the text as typed, so '1,200' and '1200' differ. The fields are named one by one to
 * make key order irrelevant, and a new field has to be added on both sides. The separator keeps
 * '1', '23' apart from '12', '3'.
 */
export const sameForm = (one: GoalsForm, other: GoalsForm): boolean =>
  [one.sales, one.visits, one.newShops, one.attendancePct, one.visitsPct, one.productivePct].join('|') ===
  [other.sales, other.visits, other.newShops, other.attendancePct, other.visitsPct, other.productivePct].join('|');

/** A focus product as the server has it. */
export interface ProductTargetRow {
  product_id: string;
  product_name?: string | null;
  metric_type: string;
  /** Cents, or base units. */
  target_value: number;
  /**
   * The pack the goal is shown in; target_value stays in base units whichever pack this is.
   */
  target_uom_id: string | null;
  progress?: { outlet_actual?: number | null } | null;
}

export interface ProductTargetPayload {
  product_id: string;
  metric_type: 'units' | 'revenue';
  target_value: number;
  target_uom_id: string | null;
  sort_order: number;
}

/** A focus product as it is typed. */
export interface FocusProductDraft {
  product_id: string;
  product_name: string;
  metric_type: 'units' | 'revenue';
  /**
   * In packs of target_uom_id for units, in major currency for revenue.
   */
  target: string;
  target_uom_id: string | null;
  conversion_factor: number;
  target_uom_name: string | null;
  uom_list: readonly SellableUom[];
  outlet_actual?: number;
}

/**
 * Stands in where a product has no unit list. Its id is known only here, and draftToPayload sends
 * it as null.
 */
const BASE_UNIT: SellableUom = { uom_id: 'unit', conversion_factor: 1, name: 'Unit' };
const NO_PACK = { target_uom_id: null, conversion_factor: 1, target_uom_name: null };

const inPack = ({ uom_id, conversion_factor, name }: SellableUom) => ({
  target_uom_id: uom_id,
  conversion_factor,
  target_uom_name: name,
});

/**
 * Starts with the first unit of the list and a blank target, which focusPayloads refuses until
 * something is typed.
 */
export function newFocusDraft(product: { id: string; name: string }, units: readonly SellableUom[]): FocusProductDraft {
  const uom_list = units.length > 0 ? units : [BASE_UNIT];
  const pack = inPack(uom_list[0] ?? BASE_UNIT);
  return { product_id: product.id, product_name: product.name, metric_type: 'units', target: '', ...pack, uom_list };
}

/** A goal that is no whole number of its packs is shown in base units, so that saving it again changes nothing. */
export function draftFromServer(row: ProductTargetRow, units: readonly SellableUom[] | undefined): FocusProductDraft {
  const uom_list = units && units.length > 0 ? units : [BASE_UNIT];
  const actual = row.progress?.outlet_actual;
  // The key outlet_actual is left out when the server knows no figure, while an actual of 0 is
  // kept.
  const shared = {
    ...{ product_id: row.product_id, product_name: row.product_name?.trim() || 'Product', uom_list },
    ...(actual != null && { outlet_actual: actual }),
  };
  if (row.metric_type === 'revenue')
    return { ...shared, metric_type: 'revenue', target: centsToMajorInput(row.target_value), ...NO_PACK };
  const asked = findSellableUom(uom_list, row.target_uom_id) ?? BASE_UNIT;
  // With a carton of 12, 120 % 12 is 0 and the carton stays; 130 % 12 is 10, so the goal moves to
  // base units. A factor of 0 counts as 1, because a remainder by 0 is NaN and never equals 0.
  const isWhole = row.target_value % (asked.conversion_factor || 1) === 0;
  const pack = isWhole ? asked : (uom_list.find((unit) => unit.conversion_factor === 1) ?? BASE_UNIT);
  return {
    ...shared,
    metric_type: 'units',
    target: String(row.target_value === 0 ? 0 : displayQtyFromBase(row.target_value, pack)),
    ...inPack(pack),
  };
}

/**
 * A blank target becomes a goal of 0 here, not 'invalid'; focusPayloads is what refuses blanks.
 */
export function draftToPayload(draft: FocusProductDraft, sort_order: number): ProductTargetPayload | 'invalid' {
  const { product_id, metric_type, target } = draft;
  const goal = metric_type === 'revenue' ? parseMoneyGoalInput(target) : parseGoalInput(target);
  if (goal === 'invalid') return 'invalid';
  if (metric_type === 'revenue')
    return { product_id, metric_type, target_value: goal ?? 0, target_uom_id: null, sort_order };
  // The exact id is looked up first. A draft with factor 1 then counts as base units, and for any
  // other the shared lookup gets a try before the base unit is taken.
  const pack =
    draft.uom_list.find((unit) => unit.uom_id === draft.target_uom_id) ??
    (draft.conversion_factor === 1 ? BASE_UNIT : (findSellableUom(draft.uom_list, draft.target_uom_id) ?? BASE_UNIT));
  // Ten cartons of 12 are sent as 120; rounding keeps the value a whole number of base units.
  return {
    ...{ product_id, metric_type, sort_order },
    target_value: Math.round(baseQtyFromDisplay(goal ?? 0, pack)),
    target_uom_id: pack.uom_id === BASE_UNIT.uom_id ? null : pack.uom_id,
  };
}

/**
 * Order counts, since it decides sort_order. Spaces around a target and the outlet's actual figure
 * do not.
 */
export const draftsEqual = (one: readonly FocusProductDraft[], other: readonly FocusProductDraft[]): boolean => {
  const said = (drafts: readonly FocusProductDraft[]) =>
    JSON.stringify(
      drafts.map((draft) => [draft.product_id, draft.metric_type, draft.target.trim(), draft.target_uom_id]),
    );
  return said(one) === said(other);
};

/** The rows to send, or in words what is wrong. */
export function focusPayloads(drafts: readonly FocusProductDraft[]): ProductTargetPayload[] | string {
  const rows: ProductTargetPayload[] = [];
  for (const [at, draft] of drafts.entries()) {
    const row = draftToPayload(draft, at + 1);
    if (row === 'invalid') return 'Each focus product needs a valid monthly goal.';
    // Tested on the text, because the row already holds 0 for a blank target and could not be told
    // from a typed '0', which is allowed.
    if (!draft.target.trim()) return 'Enter a monthly target for each focus product, or remove the card.';
    rows.push(row);
  }
  return rows;
}

export interface TeamTargetsRequest {
  month: string;
  team?: FieldGoals;
  agents?: (FieldGoals & { agent_user_id: string })[];
}

export interface TargetForms {
  team: GoalsForm;
  /** By the rep's user id. */
  agents: Readonly<Record<string, GoalsForm>>;
}

/** What to send, in words what is wrong, or null when nothing was changed. An emptied override goes as six nulls. */
export function teamTargetsRequest(
  month: string,
  now: TargetForms,
  loaded: TargetForms,
): TeamTargetsRequest | string | null {
  const team = formToGoals(now.team);
  if (team === 'invalid') return 'Team targets must be whole numbers (sales may have 2 decimals; percents 0–100).';
  const agents: NonNullable<TeamTargetsRequest['agents']> = [];
  // Only reps present in the current forms are visited, so an override is cleared by emptying its
  // form, not by removing the rep's key.
  for (const [agent_user_id, form] of Object.entries(now.agents)) {
    // An unchanged form is skipped before it is parsed. A rep who was not loaded is compared with
    // the empty form, so a blank new one sends nothing.
    if (sameForm(form, loaded.agents[agent_user_id] ?? EMPTY_GOALS_FORM)) continue;
    const goals = formToGoals(form);
    if (goals === 'invalid') return 'Overrides must be whole numbers (sales may have 2 decimals; percents 0–100).';
    agents.push({ agent_user_id, ...goals });
  }
  const isTeamChanged = !sameForm(now.team, loaded.team);
  if (!isTeamChanged && agents.length === 0) return null;
  // An unchanged part is left out as a key instead of being sent as null, since nulls stand for
  // emptied goals.
  return { month, ...(isTeamChanged && { team }), ...(agents.length > 0 && { agents }) };
}
