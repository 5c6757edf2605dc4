import { textSearch } from '@/lib/values/fold';

interface OpenVisit {
  agent_name?: string | null;
  customer_name?: string | null;
  agent_user_id?: string | null;
}

/** Finds a visit by everything that its row says. */
export function filterOpenVisitsBySearch<Visit extends OpenVisit>(
  visits: readonly Visit[],
  search: string,
  userId: string | null | undefined,
): Visit[] {
  const isFound = textSearch(search);
  return visits.filter((visit) => {
    const agent = visit.agent_name?.trim() || 'Sales rep';
    const isOwn = Boolean(userId) && visit.agent_user_id === userId;
    const whose = isOwn ? ['Your visit', 'Your visit'] : [`${agent}'s leftover`, 'Leftover'];
    return isFound([agent, visit.customer_name, ...whose].filter(Boolean).join(' '));
  });
}

/** "4m 07s"; minutes are never folded into hours. Empty for a start that can't be read. */
export function visitElapsedLabel(startedAt: string | null | undefined, now: number): string {
  const seconds = Math.max(0, Math.round((now - Date.parse(startedAt ?? '')) / 1000));
  return Number.isNaN(seconds) ? '' : `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`;
}
