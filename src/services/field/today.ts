import { withLocalDb } from '@/db';
import type { AgentVisit, DutySession } from '@/lib/field/visit';
import { findOpenDutySession, findUndoableDutySession, inferForgottenDuty } from './duty-days';
import { getActiveVisit } from './visit-reads';
import { readActiveVisit } from './visit-rows';

export interface FieldStanding {
  openDay: DutySession | null;
  /** Ended a moment ago, and can still be taken back. */
  undoableDay: DutySession | null;
  visit: AgentVisit | null;
}

export const FIELD_STANDING_TABLES = ['agent_duty_sessions', 'agent_visits', 'customers'];

/** Where a rep stands just now, as this device knows it. */
export async function readFieldStanding(storeId: string, agentUserId: string): Promise<FieldStanding> {
  const [openDay, undoableDay, visit] = await Promise.all([
    findOpenDutySession(storeId, agentUserId),
    findUndoableDutySession(storeId, agentUserId),
    withLocalDb((db) => readActiveVisit(db, storeId, agentUserId)),
  ]);
  return { openDay, undoableDay: openDay ? null : undoableDay, visit };
}

/** Ends what was forgotten on an earlier day, and asks the server what a manager or another phone has ended. */
export async function refreshFieldStanding(rep: {
  storeId: string;
  agentUserId: string;
  timezone: string;
}): Promise<void> {
  const { storeId, agentUserId, timezone } = rep;
  await inferForgottenDuty(rep);
  await getActiveVisit(storeId, agentUserId, { timezone, syncFromServer: true });
}
