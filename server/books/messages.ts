/*
 * Stores an announcement once and adds a receipt row for each recipient, so what one person does
 * with it never touches the message itself.
 */
import type { MemberRow, Row } from '../data/rows';
import type { Writer } from '../data/store';

export const MESSAGE_PRIORITIES = ['normal', 'high', 'urgent'] as const;

export interface Announcement {
  id: string;
  subject: string;
  body: string;
  priority: (typeof MESSAGE_PRIORITIES)[number];
}

/**
 * Built from both ids, so a receipt is found without a search: message m1 and member 7 give m1:7.
 */
export const receiptId = (messageId: unknown, memberId: string) => `${messageId}:${memberId}`;

/** A message, and for each of its recipients the row that tells what they did with it. */
export function postMessage(
  write: Writer,
  sender: MemberRow,
  recipients: readonly MemberRow[],
  message: Announcement,
): Row {
  const here = { store_id: sender.store_id };
  const posted = write.put('staff_messages', {
    ...here,
    ...message,
    type: 'announcement',
    sender_user_id: sender.user_id,
    sender_role: sender.role,
  });
  // An empty list still leaves the message posted, with no receipts. A null time means that the
  // step hasn't happened yet.
  for (const member of recipients) {
    write.put('message_receipts', {
      ...here,
      id: receiptId(message.id, member.id),
      message_id: message.id,
      member_id: member.id,
      user_id: member.user_id,
      read_at: null,
      acknowledged_at: null,
      dismissed_at: null,
    });
  }
  return posted;
}
