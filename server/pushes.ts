import { pushTokenId } from './books/devices';
import type { Row } from './data/rows';
import type { FeedEntry, Store } from './data/store';

export interface SentPush {
  token: string;
  data: Row;
}

const MOST_KEPT = 500;

/** Stands in for the push service: what a real server would send to a phone is written down here. */
export function recordPushes(store: Store): readonly SentPush[] {
  const sent: SentPush[] = [];
  store.onChanged((entries) => {
    for (const entry of entries) {
      const data = pushAbout(store, entry);
      if (!data) continue;
      const outlet = store.get('stores', String(entry.row.store_id));
      const about = { type: 'sync', store_id: outlet?.id, store_name: outlet?.name };
      for (const token of tokensOf(store, entry.row)) sent.push({ token, data: { ...about, ...data } });
    }
    for (const { row, previous } of entries.filter(({ table }) => table === 'inventory_locations')) {
      const people = [row.assigned_user_id, previous?.row.assigned_user_id];
      if (row.location_type !== 'agent_bag' || people[0] === people[1]) continue;
      // The van is there when the phone is next looked at.
      const data = { type: 'sync', store_id: row.store_id, scope: 'vans', silent: true };
      for (const user_id of people.filter(Boolean)) {
        for (const token of tokensOf(store, { store_id: row.store_id, user_id })) sent.push({ token, data });
      }
    }
    sent.splice(0, sent.length - MOST_KEPT);
  });
  return sent;
}

/** The phones at that outlet on which the person was the last to work. A phone's token serves all outlets of a merchant. */
function tokensOf(store: Store, { store_id: storeId, user_id: userId }: Row): string[] {
  const outlet = store.get('stores', String(storeId));
  if (!outlet) return [];
  return store
    .ofOutlet('store_devices', String(storeId))
    .filter((device) => device.last_used_by === userId && device.status !== 'blocked' && !device.deleted_at)
    .map((device) => store.get('push_tokens', pushTokenId(outlet, device.device_id, String(userId)))?.token)
    .filter((token) => typeof token === 'string');
}

function pushAbout(store: Store, { table, row, previous }: FeedEntry): Row | null {
  if (table === 'store_members') return accessPush(row, previous?.row);
  const message =
    table === 'message_receipts' && row.version === 1 && store.get('staff_messages', String(row.message_id));
  if (!message) return null;
  const notificationTitle = message.priority === 'urgent' ? 'Urgent message' : 'New message';
  return { scope: 'messages', notificationTitle, notificationBody: message.subject };
}

/** What a membership was before the history began isn't known; then its own stamps tell what changed. */
function accessPush(member: Row, before: Row | undefined): Row | null {
  const push = (reason: string, more: Row = {}) => ({ scope: 'staff', reason, ...more });
  const { status, role } = member;
  if (status !== (before?.status ?? 'active')) {
    if (status === 'suspended') return push('suspended', { suspensionReason: member.suspension_reason });
    return push(status === 'revoked' ? 'removed' : 'unsuspended');
  }
  const hasNewRights = before
    ? before.role_version !== member.role_version
    : member.version !== 1 && Boolean(member.role_updated_at);
  if (!hasNewRights) return null;
  return push('role_changed', before?.role === role ? {} : { newRole: role });
}
