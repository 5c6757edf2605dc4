/*
 * Decides whether a rep may go on with an action in the field, and builds the links that carry an
 * action to the next screen. One function judges a state that is already loaded; the other loads
 * the state itself and leads through prompts until the action is ready or given up. Both look at
 * the duty before the visit. Nothing is kept here between calls.
 */
import { trimmedText } from '@/lib/values/words';
import { FIELD_SELL_CUSTOMERS_HREF, FIELD_SELL_HUB_HREF, shouldRequireNamedFieldCustomer } from './field-selling';

// Before a sales rep does anything at a shop, the day is started and a visit is running.

export const FIELD_HUB_ACTIONS = [
  'fulfill',
  'take_order',
  'collect',
  'van_sale',
  'merchandising',
  'stock_count',
  'feedback',
] as const;

export type FieldHubAction = (typeof FIELD_HUB_ACTIONS)[number];

/** "will_begin": the caller begins the visit itself right after the gate. */
export type VisitIntent = 'require_existing' | 'will_begin';

export const FIELD_ACTION_GATE_COPY = {
  beginVisitFirst: 'Begin visit first',
  beginVisitFirstBody: 'Begin a visit before this action.',
  cancel: 'Cancel',
} as const;

export const OTHER_OPEN_STOP_COPY = {
  title: 'Active visit',
  body: 'This stop is still open, even if the day has ended. End it before starting another.',
  endVisit: 'End visit',
  cancel: 'Cancel',
} as const;

export const shouldApplyFieldActionGate = shouldRequireNamedFieldCustomer;

export interface FieldGateState {
  hasOpenDuty: boolean;
  hasActiveVisit: boolean;
}

/**
 * With neither a duty nor a visit the answer is "need_start_day", as the duty is tested first. It
 * knows no visit intent, so a caller about to begin the visit itself still gets
 * "need_begin_visit".
 */
export function evaluateFieldActionReadiness(
  state: FieldGateState & { applies: boolean },
): 'proceed' | 'need_start_day' | 'need_begin_visit' {
  if (!state.applies) return 'proceed';
  if (!state.hasOpenDuty) return 'need_start_day';
  return state.hasActiveVisit ? 'proceed' : 'need_begin_visit';
}

export function parseFieldHubAction(value: unknown): FieldHubAction | null {
  const asked = trimmedText(value);
  return FIELD_HUB_ACTIONS.find((action) => action === asked) ?? null;
}

const withAction = (path: string, action: FieldHubAction | null | undefined) =>
  action ? `${path}?action=${encodeURIComponent(action)}` : path;

export const fieldActionHubHref = (action?: FieldHubAction | null): string => withAction(FIELD_SELL_HUB_HREF, action);

/** Without a customer, the list to pick one from. */
export function fieldActionBeginHref(to: { customerId?: string | null; action?: FieldHubAction | null } = {}): string {
  const customerId = trimmedText(to.customerId);
  if (!customerId) return withAction(FIELD_SELL_CUSTOMERS_HREF, to.action);
  // Spreading a missing action adds nothing, so the query then has no "action" key at all.
  const query = new URLSearchParams({ startSale: '1', customerId, ...(to.action && { action: to.action }) });
  return `/(tabs)/agents?${query}`;
}

/** The gate as steps that its caller carries out. What a step throws passes through. */
export async function runFieldActionGate(gate: {
  applies: boolean;
  visitIntent?: VisitIntent;
  loadState(): Promise<FieldGateState>;
  promptStartDay(): Promise<boolean>;
  startDay(): Promise<unknown>;
  promptBeginVisit(): Promise<boolean>;
  beginVisit?(): Promise<unknown>;
}): Promise<'ready' | 'cancelled'> {
  if (!gate.applies) return 'ready';
  let state = await gate.loadState();
  if (!state.hasOpenDuty) {
    if (!(await gate.promptStartDay())) return 'cancelled';
    await gate.startDay();
    // What startDay returns is ignored; only a fresh state counts. If it still shows no open duty,
    // the gate ends as "cancelled" even though the person agreed.
    state = await gate.loadState();
    if (!state.hasOpenDuty) return 'cancelled';
  }
  // "will_begin" skips only the visit; the duty above is required all the same.
  if (state.hasActiveVisit || gate.visitIntent === 'will_begin') return 'ready';
  if (!(await gate.promptBeginVisit())) return 'cancelled';
  await gate.beginVisit?.();
  // As beginVisit is optional, the state is loaded once more, and only an active visit found there
  // gives "ready".
  return (await gate.loadState()).hasActiveVisit ? 'ready' : 'cancelled';
}
