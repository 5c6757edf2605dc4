/**
 * Describes staff announcements in three shapes: what is sent, what an inbox holds, and what the
 * sender gets back with counts of recipients and readers. Nothing here checks a message; the limit
 * for subjects is a plain number for callers to apply.
 */
export type MessagePriority = 'normal' | 'high' | 'urgent';

/** An announcement as somebody's inbox has it. */
export interface StaffMessage {
  id: string;
  subject: string;
  body: string;
  /** "announcement" for what the application sends. */
  type: string;
  priority: MessagePriority;
  sender_first_name: string | null;
  sender_last_name: string | null;
  sender_role: string;
  created_at: string;
  read_at?: string | null;
  acknowledged_at?: string | null;
}

export interface NewStaffMessage {
  storeId: string;
  type: string;
  subject: string;
  body: string;
  priority: MessagePriority;
  /** Empty for all staff of the outlet. */
  recipientMemberIds: readonly string[];
}

export interface SentStaffMessage extends StaffMessage {
  recipient_count?: number;
  read_count?: number;
}

export interface MessageStats {
  recipients?: { member_id: string; name: string; read_at: string | null; acknowledged_at: string | null }[];
}

export const LONGEST_SUBJECT = 200;

/**
 * Trimming removes the blank that a missing part leaves, and with neither name the result is an
 * empty string, not null.
 */
export const senderNameOf = (message: StaffMessage): string =>
  `${message.sender_first_name ?? ''} ${message.sender_last_name ?? ''}`.trim();
