/*
 * Talks to the server about staff messages: reads the inbox, the unread count and the sent list,
 * creates and deletes messages, and marks them. Paths come from two small helpers that encode ids,
 * and list and count calls unwrap the server's envelope. Nothing is cached or caught here, so a
 * failed request reaches the caller.
 */
import type { MessageStats, NewStaffMessage, SentStaffMessage, StaffMessage } from '@/lib/messages/staff-message';
import { apiClient, underKey } from '@/services/api';

export interface InboxOptions {
  includeRead?: boolean;
  includeDismissed?: boolean;
  limit?: number;
}

const messagePath = (id: string, rest = '') => `/messages/${encodeURIComponent(id)}${rest}`;
/**
 * Brings the question mark along, so it has to come first in a query.
 */
const ofOutlet = (storeId: string) => `?storeId=${encodeURIComponent(storeId)}`;

/**
 * The outlet travels in the body here, while deleting puts it in the query.
 */
async function mark(id: string, storeId: string, step: 'read' | 'acknowledge' | 'dismiss'): Promise<void> {
  await apiClient.post(messagePath(id, `/${step}`), { storeId });
}

/** Announcements among an outlet's staff. They live on the server alone: nothing here works offline. */
export const messageService = {
  async getInbox(
    storeId: string,
    { includeRead, includeDismissed, limit }: InboxOptions = {},
  ): Promise<StaffMessage[]> {
    // Only an explicit false is sent for `includeRead`, and a limit of 0 is left out like a
    // missing one. Outlet "a" with `includeRead` false and limit 20 gives
    // "?storeId=a&includeRead=false&limit=20".
    const query = [
      ofOutlet(storeId),
      includeRead === false && 'includeRead=false',
      includeDismissed && 'includeDismissed=true',
      limit && `limit=${limit}`,
    ];
    const path = `/messages/inbox${query.filter(Boolean).join('&')}`;
    return (await apiClient.get<{ messages: StaffMessage[] }>(path)).messages;
  },

  /** Asked behind the screens, so a refusal raises no notice. */
  async getUnreadCount(storeId: string): Promise<number> {
    const path = `/messages/unread-count${ofOutlet(storeId)}`;
    return (
      await apiClient.get<{ count: number }>(path, undefined, {
        suppressPermissionDenied: true,
        skipSessionInvalidation: true,
      })
    ).count;
  },

  // The key is the caller's to choose, so whether a repeated call carries the same one is decided
  // there.
  async createMessage(message: NewStaffMessage, key: string): Promise<StaffMessage> {
    return (await apiClient.post<{ message: StaffMessage }>('/messages', message, underKey(key))).message;
  },

  markAsRead: (id: string, storeId: string) => mark(id, storeId, 'read'),
  acknowledgeMessage: (id: string, storeId: string) => mark(id, storeId, 'acknowledge'),
  dismissMessage: (id: string, storeId: string) => mark(id, storeId, 'dismiss'),

  getMessageStats: (id: string) => apiClient.get<MessageStats>(messagePath(id, '/stats')),

  async getSentMessages(storeId: string): Promise<SentStaffMessage[]> {
    return (await apiClient.get<{ messages: SentStaffMessage[] }>(`/messages/sent${ofOutlet(storeId)}`)).messages;
  },

  async deleteMessage(id: string, storeId: string): Promise<void> {
    await apiClient.delete(messagePath(id, ofOutlet(storeId)));
  },
};
