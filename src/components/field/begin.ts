import { DUTY_DAY_COPY } from '@/lib/field/duty-day-texts';
import type { AgentVisit, DutySession } from '@/lib/field/visit';
import { VisitRefusal } from '@/lib/field/visit-end';
import {
  assertMayVisit,
  BEGIN_VISIT_GPS_REQUIRED,
  BEGIN_VISIT_GPS_RETRY,
  type BeginVisitInput,
  beginVisit,
  endThenBeginVisit,
  GPS_REQUIRED_CODE,
  OpenDutyExists,
  type StartDutyInput,
  startDutySession,
  withGpsRetry,
} from '@/services/field';
import { keepTillVisit } from '@/services/field/till-visit';

/** Starts the rep's day, asking again for a position while they want to try. A day that is open already is as good. */
export async function startDayHere(input: Omit<StartDutyInput, 'devGpsRetryCount'>): Promise<DutySession> {
  await assertMayVisit(input.storeId, input.agentUserId);
  const words = { title: DUTY_DAY_COPY.startDay, message: DUTY_DAY_COPY.gpsRequiredStartDay };
  try {
    const session = await withGpsRetry((devGpsRetryCount) => startDutySession({ ...input, devGpsRetryCount }), words);
    if (session) return session;
  } catch (error) {
    if (error instanceof OpenDutyExists) return error.session;
    throw error;
  }
  throw new VisitRefusal(GPS_REQUIRED_CODE, DUTY_DAY_COPY.gpsRequiredStartDay);
}

/** Begins a visit in the same way, and has the till sell for it. `endCurrent` ends the running one first. */
export async function beginVisitHere({
  endCurrent = false,
  ...input
}: Omit<BeginVisitInput, 'devGpsRetryCount'> & { endCurrent?: boolean }): Promise<AgentVisit> {
  await assertMayVisit(input.storeId, input.agentUserId);
  const begin = endCurrent ? endThenBeginVisit : beginVisit;
  const visit = await withGpsRetry((devGpsRetryCount) => begin({ ...input, devGpsRetryCount }), BEGIN_VISIT_GPS_RETRY);
  if (!visit) throw new VisitRefusal(GPS_REQUIRED_CODE, BEGIN_VISIT_GPS_REQUIRED);
  await keepTillVisit();
  return visit;
}
