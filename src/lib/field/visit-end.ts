// What ends a visit, and what people read about it.

/** What a visit brought, in money and in work. */
export interface VisitBreakdown {
  vanSaleCents: number;
  bookedCents: number;
  /** Cheques only once they have cleared. */
  collectedCents: number;
  /** Earlier orders handed over on this visit. */
  fulfilledCount: number;
  saleCount: number;
  activityCount: number;
  /** Also while the cheque is pending. */
  chequeRecorded: boolean;
}

export const UNPRODUCTIVE_REASONS = [
  'store_closed',
  'owner_absent',
  'sufficient_stock',
  'insufficient_funds',
  'price_objection',
  'dispute_or_complaint',
  'other',
] as const;

export type UnproductiveReason = (typeof UNPRODUCTIVE_REASONS)[number];

export const UNPRODUCTIVE_REASON_LABELS: Readonly<Record<UnproductiveReason, string>> = {
  store_closed: 'Store closed',
  owner_absent: 'Owner absent',
  sufficient_stock: 'Sufficient stock',
  insufficient_funds: 'Insufficient funds',
  price_objection: 'Price objection',
  dispute_or_complaint: 'Dispute or complaint',
  other: 'Other',
};

export const END_VISIT_TITLE = 'End this visit?';
export const END_VISIT_FORCE_TITLE = 'Force-end this visit?';
export const END_VISIT_BLANK_TITLE = 'End without saving?';
export const END_VISIT_CONFIRM_LABEL = 'End visit';
export const END_VISIT_FAILED_TITLE = 'End visit failed';
export const END_VISIT_REASON_REQUIRED = 'Pick a no-sale reason to end this visit.';

export const FORCE_END_VISIT_NOTE = 'Force-ended by store manager.';
export const FORCE_CHECKOUT_VISIT_NOTE = 'Force-checked out by store manager.';
export const STALE_VISIT_POLICY_NOTE = 'Ended by leftover visit policy.';
export const NEXT_VISIT_NOTE = 'Ended to start another visit.';

export const OWN_VISITS_ONLY = 'You can only end your own visits';

type Recorded = Partial<VisitBreakdown>;

/**
 * Must agree with `PRODUCTIVE_VISIT_SQL` (`services/field/visit-reads.ts`) and the server's `isVisitProductive`
 * (`server/books/field/visits.ts`). The sum of a sale of which everything has come back is 0, and it was made all the
 * same.
 */
export const isVisitProductive = (visit: Recorded): boolean =>
  [
    visit.saleCount,
    visit.vanSaleCents,
    visit.bookedCents,
    visit.collectedCents,
    visit.fulfilledCount,
    visit.activityCount,
  ].some((figure) => (figure ?? 0) > 0) || visit.chequeRecorded === true;

/** Nothing was recorded: the visit ends with a reason, or is thrown away. */
export const isBlankVisitBreakdown = (visit: Recorded | null | undefined): boolean =>
  !visit || !isVisitProductive(visit);

/** `blank` is the choice to throw the visit away, which needs no reason. */
export const endVisitNeedsReason = (
  visit: Recorded | null | undefined,
  { blank = false }: { blank?: boolean } = {},
): boolean => !blank && Boolean(visit) && isBlankVisitBreakdown(visit);

export const endVisitConfirmBlock = (needsReason: boolean, reason: string | null | undefined): string | null =>
  needsReason && !reason ? END_VISIT_REASON_REQUIRED : null;

export const strikeRatePercent = (productive: number, total: number): number =>
  total > 0 ? Math.round((productive / total) * 1000) / 10 : 0;

export function localActiveIdsMissingFromServer(localIds: readonly string[], serverIds: readonly unknown[]): string[] {
  const known = new Set(serverIds.map(String));
  return localIds.filter((id) => !known.has(String(id)));
}

export const canForceEndVisits = (can: (resource: string, action: string) => boolean): boolean =>
  can('visits', 'read_all') || can('agents', 'manage');

export const isOwnVisit = (
  visit: { agent_user_id?: string | null } | null | undefined,
  userId: string | null | undefined,
): boolean => Boolean(userId) && visit?.agent_user_id === userId;

export class VisitRefusal extends Error {
  override name = 'VisitRefusal';
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export function assertCanEndVisit(end: {
  actorUserId: string;
  visitAgentUserId: string | null;
  allowManage?: boolean;
}): void {
  if (String(end.actorUserId) !== String(end.visitAgentUserId) && !end.allowManage)
    throw new VisitRefusal('FORBIDDEN', OWN_VISITS_ONLY);
}

/** "1h 5m", below an hour "4m 7s". Without an end, up to now. */
export function formatVisitDuration(
  startedAt: string | null | undefined,
  endedAt: string | null | undefined,
  now: number,
): string {
  const length = (endedAt ? Date.parse(endedAt) : now) - Date.parse(startedAt ?? '');
  if (Number.isNaN(length) || length < 0) return '—';
  const seconds = Math.round(length / 1000);
  const minutes = Math.floor(seconds / 60);
  return minutes >= 60 ? `${Math.floor(minutes / 60)}h ${minutes % 60}m` : `${minutes}m ${seconds % 60}s`;
}
