export const isEndedVisitStatus = (status: unknown): boolean => status === 'ended' || status === 'cancelled';

/** A copy from elsewhere may end a visit that is open here, but never open one again that has ended. */
export function shouldApplyIncomingVisit({
  localStatus,
  incomingStatus,
}: {
  localStatus?: unknown;
  incomingStatus?: unknown;
}): boolean {
  return !(incomingStatus === 'active' && isEndedVisitStatus(localStatus));
}
