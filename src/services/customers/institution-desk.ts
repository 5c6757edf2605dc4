import { sanitizeAssignedDates } from '@/lib/customers/departments';
import type { SmsSlotKey } from '@/lib/customers/institution-settings';
import { type Changes, withListChange } from '@/lib/values/changes';
import { ApiError, apiClient } from '@/services/api';
import { institutionOutletStoreId, listAllInstitutions, rowsOf } from './institutions';

// The institutions that buy by department, as the organisation keeps them. All of it is the server's.

export interface BuyerInstitution {
  id: string;
  name: string;
  slug: string;
  status: string;
  /** What the signed-in person is there. */
  role?: string | null;
  is_branch?: boolean | number | null;
  minimum_order_cents?: number | null;
  notices?: string | null;
  outlet_store_id?: string | null;
  store_id?: string | null;
  created_at?: string | null;
}

export interface BuyerDepartment extends Partial<Record<SmsSlotKey, string | null>> {
  id: string;
  name: string;
  institution_id: string;
  /** Days of the month, as a list or its JSON. */
  assigned_dates?: unknown;
  created_at?: string | null;
}

export interface SmsRecipient {
  id: string;
  name: string;
  phone: string;
  normalized_phone: string;
}

/** Who would get a message, before it goes out. */
export interface RecipientReview {
  department_name: string;
  message: string;
  recipients: SmsRecipient[];
  skipped: (SmsRecipient & { reason: string })[];
}

export interface SmsSend {
  id: string;
  slot_key: string;
  hubtel_status: string | null;
  created_at: string | null;
  content_snapshot: string | null;
  requested_count: number;
  submitted_count: number;
  failed_count: number;
}

const path = (institutionId: string, ...parts: string[]) =>
  ['/institutions', ...[institutionId, ...parts].map(encodeURIComponent)].join('/');

/** Of the open outlet; without one, of all that the server names. */
export async function listBuyerInstitutions(storeId: string | null): Promise<BuyerInstitution[]> {
  const outlet = storeId ? `&store_id=${encodeURIComponent(storeId)}` : '';
  const rows = await listAllInstitutions<BuyerInstitution>(`/institutions/me?limit=100${outlet}`);
  return rows.filter((row) => !storeId || (institutionOutletStoreId(row) || storeId) === storeId);
}

export const createBuyerInstitution = (fields: { name: string; slug: string; store_id: string }) =>
  apiClient.post('/institutions', fields);

export const deleteBuyerInstitution = (id: string) => apiClient.delete(path(id));

export const saveInstitutionLabeling = (id: string, is_branch: boolean) =>
  apiClient.patch<BuyerInstitution>(path(id, 'settings'), { is_branch });

export const saveInstitutionMinimumOrder = (id: string, minimum_order_cents: number) =>
  apiClient.patch<BuyerInstitution>(path(id, 'minimum-order'), { minimum_order_cents });

/** They are one text, so the server refuses when it is no longer the one that was seen. */
export const saveInstitutionNotices = (id: string, notices: string, seen: string) =>
  apiClient.patch<BuyerInstitution>(path(id, 'notices'), { notices, seen_notices: seen });

const isNoticesChanged = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.payload?.code === 'NOTICES_CHANGED';

export const noticesChangedText = (error: unknown): string | null => (isNoticesChanged(error) ? error.message : null);

/** What a colleague has saved since these were read; null where that isn't why a save was refused. */
export const noticesSavedMeanwhile = (error: unknown): string | null =>
  isNoticesChanged(error) ? String(error.payload?.notices ?? '') : null;

export const listBuyerDepartments = async (institutionId: string): Promise<BuyerDepartment[]> =>
  rowsOf<BuyerDepartment>(await apiClient.get(path(institutionId, 'departments')));

export const createBuyerDepartment = (institutionId: string, name: string) =>
  apiClient.post(path(institutionId, 'departments'), { name });

export const deleteBuyerDepartment = (institutionId: string, departmentId: string) =>
  apiClient.delete(path(institutionId, 'departments', departmentId));

/** The dates are taken whole. */
export async function saveBuyerDepartment(
  { institution_id, id }: BuyerDepartment,
  { assigned_dates: dates, ...texts }: Changes<{ assigned_dates: number[] } & Record<SmsSlotKey, string | null>>,
) {
  const now = dates && (await listBuyerDepartments(institution_id)).find((department) => department.id === id);
  return apiClient.patch<BuyerDepartment>(path(institution_id, 'departments', id, 'settings'), {
    ...texts,
    ...(dates && { assigned_dates: withListChange(sanitizeAssignedDates(now?.assigned_dates), dates) }),
  });
}

const smsPath = ({ institution_id, id }: BuyerDepartment, ...parts: string[]) =>
  path(institution_id, 'departments', id, 'sms', ...parts);

export const reviewRecipients = (department: BuyerDepartment, message: string) =>
  apiClient.post<RecipientReview>(smsPath(department, 'recipients'), { message });

/** Sent again under its id, it reaches nobody twice. */
export const sendDepartmentSms = (
  department: BuyerDepartment,
  send: { id: string; slot_key: SmsSlotKey; message: string; recipient_ids: readonly string[] },
) => apiClient.post<SmsSend>(smsPath(department), send, undefined, { retry: 'idempotent' });

export const listSmsSends = async (department: BuyerDepartment): Promise<SmsSend[]> =>
  rowsOf<SmsSend>(await apiClient.get(smsPath(department)));

export const readSmsSend = (department: BuyerDepartment, sendId: string) =>
  apiClient.get<SmsSend & { recipients: (SmsRecipient & { status: string })[] }>(smsPath(department, sendId));
