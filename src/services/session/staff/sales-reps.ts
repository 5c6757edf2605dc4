/*
 * Narrows a store's team on this device to active sales reps with a name to show; an empty name
 * falls through like a missing one.
 */
import { isSalesRepJob } from '@/lib/access/job-roles';
import { staffService } from '.';

export interface SalesRep {
  userId: string;
  displayName: string;
}

export async function listSalesReps(storeId: string): Promise<SalesRep[]> {
  const members = await staffService.listMembers(storeId);
  return members
    .filter(({ role, status }) => isSalesRepJob(role) && status === 'active')
    .map(({ userId, displayName, username }) => ({ userId, displayName: displayName || username || 'Sales Rep' }));
}
