import { textSearch } from '@/lib/values/fold';
import { sanitizeAssignedDates } from './departments';

// What an institution orders by, as its screen edits it.

const SEPARATOR = '::';

/** What shoppers will read one after the other; the last one is a draft until it is saved. */
export function splitNotices(text: string, saved: string): { committed: string[]; draft: string } {
  const parts = text.split(SEPARATOR).map((part) => part.trim());
  const draft = text === saved ? '' : (parts.pop() ?? '');
  return { committed: parts.filter(Boolean), draft };
}

export const SMS_SLOT_KEYS = ['sms_slot_1', 'sms_slot_2', 'sms_slot_3'] as const;
export type SmsSlotKey = (typeof SMS_SLOT_KEYS)[number];

export const DEFAULT_SMS_TEXT = 'Your next delivery is coming up. Send us your order in time and it comes along.';
export const LONGEST_SMS = 480;

export type DepartmentDraft = { assigned_dates: number[] } & Record<SmsSlotKey, string>;

/** What is typed for a department, and what stood there when that began. */
export interface DepartmentEdit {
  opened: DepartmentDraft;
  draft: DepartmentDraft;
}

interface DepartmentFields extends Partial<Record<SmsSlotKey, string | null>> {
  assigned_dates?: unknown;
}

export const createDepartmentDraft = (record: DepartmentFields, defaultText: string): DepartmentDraft => ({
  assigned_dates: sanitizeAssignedDates(record.assigned_dates),
  sms_slot_1: record.sms_slot_1 || defaultText,
  sms_slot_2: record.sms_slot_2 || defaultText,
  sms_slot_3: record.sms_slot_3 || defaultText,
});

/** As the server keeps it: an emptied slot is none. */
export const departmentFields = ({ assigned_dates, ...texts }: DepartmentDraft) => ({
  assigned_dates,
  sms_slot_1: texts.sms_slot_1.trim() || null,
  sms_slot_2: texts.sms_slot_2.trim() || null,
  sms_slot_3: texts.sms_slot_3.trim() || null,
});

/** Slots with a text that somebody wrote. */
export const countSlotsInUse = (draft: DepartmentDraft, defaultText: string): number =>
  SMS_SLOT_KEYS.map((key) => draft[key].trim()).filter((text) => text !== '' && text !== defaultText).length;

export type DepartmentSort = 'recent' | 'alpha_asc' | 'alpha_desc';

const collator = new Intl.Collator('en', { sensitivity: 'base', numeric: true });

export function arrangeDepartments<T extends { name: string; created_at?: string | null }>(
  departments: readonly T[],
  search: string,
  sort: DepartmentSort,
): T[] {
  const found = departments.filter(({ name }) => textSearch(search)(name));
  if (sort === 'recent') return found.sort((a, b) => ((a.created_at ?? '') < (b.created_at ?? '') ? 1 : -1));
  return found.sort((a, b) => (sort === 'alpha_asc' ? 1 : -1) * collator.compare(a.name, b.name));
}

const SLOT_TITLES = new Map<string, string>(SMS_SLOT_KEYS.map((key, at) => [key, `SMS Slot ${at + 1}`]));

export const smsSendTitle = (slotKey: string | null | undefined): string =>
  SLOT_TITLES.get(slotKey ?? '') ?? 'Custom SMS';

const TONES: Readonly<Record<string, 'success' | 'danger' | 'primary'>> = {
  ...{ delivered: 'success' },
  ...{ failed: 'danger', undeliverable: 'danger', rejected: 'danger', error: 'danger', blacklisted: 'danger' },
  ...{ submitted: 'primary', sent: 'primary', pending: 'primary', partial: 'primary' },
};

/** The gateway's state of a send, as a badge. */
export function smsStatusBadge(status: string | null | undefined) {
  const state = status?.trim() ?? '';
  const label = state.replace(/[_-]+|\s+/g, ' ').replace(/(^|\s)(\S)/g, (_, gap, letter) => gap + letter.toUpperCase());
  return { label: label || 'Unknown', tone: TONES[state.toLowerCase()] ?? ('neutral' as const) };
}
