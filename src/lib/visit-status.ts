export const isEndedVisitStatus = (status: unknown): boolean => status === 'ended' || status === 'cancelled';

/** A visit that was ended here is never opened again by an older copy from elsewhere. */
export function shouldApplyIncomingVisit({
  localStatus,
  incomingStatus,
}: {
  localStatus?: unknown;
  incomingStatus?: unknown;
}): boolean {
  return !(isEndedVisitStatus(localStatus) && incomingStatus === 'active');
}
