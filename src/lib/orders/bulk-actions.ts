/*
 * Decides which actions a selection of orders gets. `deriveBulkActions` checks the fulfilment mode
 * and the caller's permission, lets `teamActions` test the selection against each action's
 * condition, and adds export at the end. A team action is offered only if every selected order
 * qualifies, so a single odd one withdraws it. Labels, kinds and icons come from one table, whose
 * keys are also the action ids.
 */
import { type FulfilmentMode, showsAssignmentActions } from '@/lib/navigation/fulfilment-menu';
import { type FulfillmentStage, parseStage } from './fulfillment-stages';

// What can be done with several orders at once.

export interface BulkRecord {
  fulfillmentStatus?: string | null;
  fulfillmentBatchId?: string | null;
}

/**
 * `as const` keeps the literal values, from which the id and icon types are derived.
 */
const ACTIONS = {
  batch_assign: { label: 'Batch & assign', kind: 'primary', icon: 'people-outline' },
  mark_picked: { label: 'Mark picked', kind: 'primary', icon: 'cube-outline' },
  pack: { label: 'Pack', kind: 'primary', icon: 'checkbox-outline' },
  lock_delivery: { label: 'Lock delivery', kind: 'primary', icon: 'calendar-outline' },
  mark_delivered: { label: 'Mark delivered', kind: 'primary', icon: 'checkmark-done-outline' },
  reassign: { label: 'Reassign', kind: 'secondary', icon: 'swap-horizontal-outline' },
  export: { label: 'Export', kind: 'secondary', icon: 'download-outline' },
} as const;

export type BulkActionId = keyof typeof ACTIONS;

export interface BulkAction {
  id: BulkActionId;
  label: string;
  kind: 'primary' | 'secondary';
  icon: (typeof ACTIONS)[BulkActionId]['icon'];
}

/**
 * The label has to follow the spread to replace the table's: with the suffix ' (3)' it becomes
 * 'Batch & assign (3)'.
 */
const action = (id: BulkActionId, suffix = ''): BulkAction => ({
  id,
  ...ACTIONS[id],
  label: ACTIONS[id].label + suffix,
});

/**
 * Compares the status word itself and not its parsed stage, so a word outside the list isn't
 * batchable, however `parseStage` would read it.
 */
export const isBatchableRecord = ({ fulfillmentBatchId, fulfillmentStatus }: BulkRecord): boolean =>
  !fulfillmentBatchId &&
  ['placed', 'pending', 'processing', 'assigned'].includes((fulfillmentStatus ?? '').toLowerCase());

/**
 * Missing and empty ids vanish, because `flatMap` flattens the empty array put in their place.
 */
export const uniqueBatchIds = (records: readonly BulkRecord[]): string[] => [
  ...new Set(records.flatMap(({ fulfillmentBatchId }) => fulfillmentBatchId || [])),
];

function teamActions(records: readonly BulkRecord[]): BulkAction[] {
  const areAt = (...stages: FulfillmentStage[]) =>
    records.every((record) => stages.includes(parseStage(record.fulfillmentStatus)));
  // Says that each order has a batch, not that they share one; `batches` tells that.
  const areBatched = records.every((record) => record.fulfillmentBatchId);
  const batches = uniqueBatchIds(records).length;
  // Conditions may overlap: packed orders of one batch get both 'Lock delivery' and 'Reassign'.
  // The order here is the order in which the actions are returned.
  return [
    records.every(isBatchableRecord) && action('batch_assign', ` (${records.length})`),
    areAt('processing') && areBatched && action('mark_picked', batches > 1 ? ` (${batches} batches)` : ''),
    areAt('packing') && action('pack'),
    areAt('packed') && action('lock_delivery'),
    areAt('shipped') && action('mark_delivered'),
    batches === 1 && areBatched && areAt('processing', 'packing', 'packed') && action('reassign'),
  ].filter((offered) => offered !== false);
}

export function deriveBulkActions(
  records: readonly BulkRecord[],
  { canFulfill, fulfilmentMode = 'assignment' }: { canFulfill: boolean; fulfilmentMode?: FulfilmentMode },
): { actions: BulkAction[]; hint: string | null } {
  // Has to come first: `every` is true of an empty list, so `teamActions` would offer batching and
  // delivery for no orders.
  if (records.length === 0) return { actions: [], hint: null };
  const isTeam = showsAssignmentActions(fulfilmentMode);
  const actions = [...(isTeam && canFulfill ? teamActions(records) : []), action('export')];
  const hint = isTeam ? 'Select orders in the same stage for more actions.' : 'Open a row with Ticket to fulfil it.';
  // Export is secondary, so a selection that gets nothing else still shows the hint.
  return { actions, hint: getPrimaryBulkAction(actions) ? null : hint };
}

/**
 * Takes the first of several, so the order set in `teamActions` decides.
 */
export const getPrimaryBulkAction = (actions: readonly BulkAction[]): BulkAction | null =>
  actions.find(({ kind }) => kind === 'primary') ?? null;

export const getSecondaryBulkActions = (actions: readonly BulkAction[]): BulkAction[] =>
  actions.filter(({ kind }) => kind === 'secondary');
