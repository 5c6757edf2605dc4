/*
 * Holds the wording of the message screens and the small rules that turn a message into a
 * subtitle, an icon or a badge. The functions work from their arguments, apart from the age text,
 * which they take from a date helper.
 */
import type { IconName } from '@/components/base/Icon';
import type { RowTone } from '@/components/kit/AvatarListRow';
import { receivedAgeText } from '@/lib/dates/age';
import { type StaffMessage, senderNameOf } from '@/lib/messages/staff-message';

export const MESSAGES_TITLE = 'Messages';
export const MESSAGES_SUBTITLE = 'Announcements & notifications';
export const MESSAGES_EMPTY_DETAIL_TITLE = 'Select a message';
export const MESSAGES_EMPTY_DETAIL_COPY = 'Choose a row to read the full announcement and acknowledge it.';

export const MESSAGES_FILTER_CHIPS = [
  { key: 'all', label: 'All' },
  { key: 'unread', label: 'Unread' },
  { key: 'activity', label: 'Activity' },
] as const;

/**
 * The unread and activity keys also occur among the filters; MessagesScreen hides both activity
 * entries by that shared key.
 */
export const MESSAGES_KPI_CHIPS = [
  { key: 'messages', label: 'Inbox', icon: 'mail-open-outline' },
  { key: 'unread', label: 'Unread', icon: 'mail-unread-outline' },
  { key: 'activity', label: 'Activity', icon: 'paper-plane-outline' },
] as const;

/**
 * Derived from the chips, so a new filter chip widens this type by itself.
 */
export type MessagesFilter = (typeof MESSAGES_FILTER_CHIPS)[number]['key'];

export const inboxSubtitle = (message: StaffMessage): string =>
  `${senderNameOf(message)} · ${receivedAgeText(message.created_at)}`;

export const messageIcon = ({ type }: StaffMessage): IconName =>
  type === 'announcement' ? 'megaphone-outline' : 'chatbubble-outline';

/**
 * The order of the checks is the priority. An urgent message stays URGENT even after it has been
 * read and acknowledged; a normal one goes from NEW to no label, and to ACK once acknowledged.
 */
export function inboxMark(message: StaffMessage): { label?: string; tone: RowTone } {
  if (message.priority === 'urgent') return { label: 'URGENT', tone: 'danger' };
  if (!message.read_at) return { label: 'NEW', tone: 'warning' };
  return { label: message.acknowledged_at ? 'ACK' : undefined, tone: 'neutral' };
}

/**
 * The count matters only for a partial selection: 1 gives "1 recipient", 3 gives "3 recipients".
 */
export function sentText(count: number, isEverybody: boolean): string {
  const whom = isEverybody ? 'all staff members' : `${count} ${count === 1 ? 'recipient' : 'recipients'}`;
  return `Your message has been sent to ${whom}`;
}
