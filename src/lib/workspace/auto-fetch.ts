const ORG_CHROME_JOBS: readonly string[] = ['owner', 'admin', 'merchant_admin'];

/** Who else the chrome may fetch something for on its own: it asks for nothing that a job may not see. */
const ALSO_FETCHED_FOR = {
  merchant_org: [],
  agent_bag: ['agent', 'manager'],
  field_plan: ['manager'],
} as const satisfies Record<string, readonly string[]>;

type Job = string | null | undefined;

export function jobMayAutoFetch(job: Job, resource: keyof typeof ALSO_FETCHED_FOR): boolean {
  const trimmed = job?.trim() ?? '';
  const others: readonly string[] = ALSO_FETCHED_FOR[resource];
  return ORG_CHROME_JOBS.includes(trimmed) || others.includes(trimmed);
}

export function jobMayAutoFetchMerchantOrg(job: Job): boolean {
  return jobMayAutoFetch(job, 'merchant_org');
}
