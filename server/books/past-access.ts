import type { MemberRow, Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { asInput, pickColumns } from '../http/input';

// A till may be offline for days. What was done there counts by the access and the job that its people had at the time.

/** Somebody whose access or job ended may still hand in what was done before, for this long. */
const DRAIN_MS = 7 * 86_400_000;

export const isDrained = (store: Store, ended: string): boolean => store.now().getTime() - Date.parse(ended) > DRAIN_MS;

export function accessEnd(member: MemberRow): string | undefined {
  if (member.status === 'active' && member.is_active) return undefined;
  const ended = member.status === 'suspended' ? member.suspended_at : member.revoked_at;
  return String(ended ?? member.updated_at);
}

const JOB_COLUMNS = ['role', 'packs', 'pack_rights', 'can_sell'];

/** Devices ask for their rights anew when these change. */
export function nextRights(write: Writer, store: Store, member: MemberRow): Row {
  const [version, until] = [Number(member.role_version ?? 0), store.now().toISOString()];
  const job = pickColumns(member, JOB_COLUMNS);
  write.put('earlier_jobs', { id: `${member.id}:${version}`, member_id: member.id, until, job });
  return { role_version: version + 1, role_updated_at: until };
}

/** Undefined for somebody whose access had ended by then. */
export function memberAt(store: Store, member: MemberRow | undefined, at: string): MemberRow | undefined {
  const cutoff = member && accessEnd(member);
  if (!member || (cutoff && !(Date.parse(at) < Date.parse(cutoff)))) return undefined;
  const [then] = store
    .having('earlier_jobs', 'member_id', member.id)
    .filter(({ until }) => at < String(until) && !isDrained(store, String(until)))
    .sort((a, b) => String(a.until).localeCompare(String(b.until)));
  return then ? { ...member, ...asInput(then.job) } : member;
}
