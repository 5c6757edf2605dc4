import { ApiError, apiClient, underKey } from '@/services/api';

// The vans of an outlet. The server owns them: every change goes there at once.

export interface VanInventoryRow {
  id: string;
  name: string | null;
  code: string | null;
  assigned_user_id: string | null;
  assignee_name: string | null;
  /** A job's key. */
  assignee_role: string | null;
  sku_count: number;
  /** In base units. */
  unit_count: number;
  in_use: boolean;
}

export interface VanConfirmation {
  /** The person has agreed to what the server asked. */
  confirm_in_use?: boolean;
}

export const vanPath = (storeId: string, ...parts: string[]): string =>
  ['/stores', encodeURIComponent(storeId), 'field-stock', ...parts.map(encodeURIComponent)].join('/');

export async function listFieldStock(storeId: string): Promise<VanInventoryRow[]> {
  const { vans } = await apiClient.get<{ vans: VanInventoryRow[] }>(vanPath(storeId));
  return vans;
}

export async function createFieldStock(
  storeId: string,
  van: VanConfirmation & { name?: string },
  key: string,
): Promise<VanInventoryRow> {
  const answer = await apiClient.post<{ van: VanInventoryRow }>(vanPath(storeId), van, underKey(key));
  return answer.van;
}

export async function assignFieldStock(
  storeId: string,
  placeId: string,
  to: VanConfirmation & { user_id: string; name?: string },
): Promise<void> {
  await apiClient.post(vanPath(storeId, placeId, 'assign'), to);
}

export async function unassignFieldStock(storeId: string, placeId: string, options: VanConfirmation): Promise<void> {
  await apiClient.post(vanPath(storeId, placeId, 'unassign'), options);
}

export async function deleteFieldStock(storeId: string, placeId: string): Promise<void> {
  await apiClient.delete(vanPath(storeId, placeId));
}

const hasCode = (error: unknown, code: string): boolean => error instanceof ApiError && error.payload?.code === code;

/** The van is in use. The error's message is the question; the same call with `confirm_in_use` goes ahead. */
export const isFieldStockConfirmError = (error: unknown): boolean => hasCode(error, 'FIELD_STOCK_IN_USE');

/** Somebody can't change jobs or leave while they hold stock or cash from the van. */
export const isFieldStockUnsettledError = (error: unknown): boolean => hasCode(error, 'FIELD_STOCK_UNSETTLED');

/** Whose van is to be settled: in a change of jobs it may be somebody else's than the person's on the form. */
export function holderOfUnsettledVan(error: unknown): { userId: string; displayName: string } | null {
  if (!isFieldStockUnsettledError(error) || !(error instanceof ApiError)) return null;
  const { holder_user_id: userId, holder_name: displayName } = error.payload ?? {};
  return typeof userId === 'string' && typeof displayName === 'string' ? { userId, displayName } : null;
}
