import type { DeviceRow, Json, Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { asInput } from '../http/input';

const SHOWN_DAYS = 7;
const DAY_MS = 86_400_000;

/** What a device last said of itself. A cycle that didn't get through has no time of its own: the one before it holds. */
export function healthOf(device: DeviceRow, report: Row, at: string): Json {
  const before = asInput(device.health);
  return {
    ...report,
    reported_at: at,
    last_push_at: report.last_push_at ?? before.last_push_at ?? null,
    last_pull_at: report.last_pull_at ?? before.last_pull_at ?? null,
  };
}

/** The outlet's devices of the last week, with who uses each and what it still holds. */
export function deviceOverview(store: Store, outlet: StoreRow): Row[] {
  const since = store.now().getTime() - SHOWN_DAYS * DAY_MS;
  const team = new Map(store.ofOutlet('store_members', outlet.id).map((member) => [member.user_id, member]));
  const accountOf = (userId: unknown) => {
    const user = store.get('users', String(userId));
    const member = team.get(String(userId));
    if (!user || !member) return null;
    const name = [user.first_name, user.last_name].filter(Boolean).join(' ') || user.username;
    return { userId: user.id, name, role: member.role };
  };
  return store
    .ofOutlet('store_devices', outlet.id)
    .filter((device) => !device.deleted_at && Date.parse(String(device.last_seen_at)) >= since)
    .map((device) => {
      const userIds = usersOf(store, device).filter((id) => team.has(id));
      const health = asInput(device.health);
      const queue = asInput(health.queue_report);
      const reportedAt = health.reported_at ?? null;
      return {
        deviceId: device.device_id,
        label: device.device_name || device.label || '',
        hardwareLabel: hardwareOf(asInput(device.metadata)),
        platform: device.platform,
        lastSeenAt: device.last_seen_at,
        status: device.status,
        uploadsHeldAt: device.push_quarantined_at ?? null,
        usualAccount: accountOf(userIds[0]),
        lastAccount: accountOf(device.last_used_by),
        otherAccounts: userIds.filter((id, at) => at > 0 && id !== device.last_used_by).map(accountOf),
        queue: health.queue_report
          ? { pending: queue.pending, failed: queue.failed, reportedAt, oldestWaitingAt: queue.oldestWaitingAt ?? null }
          : null,
        sync: reportedAt && {
          failedCount: health.failed_count ?? 0,
          needsReviewCount: health.needs_review_count ?? 0,
          lastPushAt: health.last_push_at ?? null,
          lastPullAt: health.last_pull_at ?? null,
          differs: Array.isArray(health.divergence_kinds) && health.divergence_kinds.length > 0,
        },
      };
    });
}

/** As its settings name it; else by its maker, so that several phones can be told apart. */
const hardwareOf = ({ hardwareLabel, brand, modelName }: Row) =>
  hardwareLabel || [brand, modelName].filter(Boolean).join(' ');

/** Whoever signed in there most often comes first; before anybody has, whoever brought it. */
function usersOf(store: Store, device: DeviceRow): string[] {
  const times = new Map<string, number>();
  for (const { user_id } of store.having('sessions', 'device_id', device.device_id)) {
    times.set(user_id, (times.get(user_id) ?? 0) + 1);
  }
  for (const id of [device.registered_by, device.last_used_by]) {
    if (typeof id === 'string' && !times.has(id)) times.set(id, 0);
  }
  return [...times].sort(([, a], [, b]) => b - a).map(([id]) => id);
}
