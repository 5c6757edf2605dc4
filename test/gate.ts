import { jobForOwnerManagerGates } from '@/lib/permissions/roles';

/** Somebody with that job, who doesn't administer the organisation. */
export const gate = (job: string | null) => jobForOwnerManagerGates(job, null);
