import { onTurn } from '@/db/on-turn';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { upsertDepartments, upsertInstitutions } from './institution-rows';

// The lists come from the server and are kept here, since a customer's row only names its institution and department.

export interface Institution {
  id: string;
  name: string;
  is_branch: unknown;
}

export interface Department {
  id: string;
  name: string;
  assigned_dates: unknown;
}

/** The list may stand alone, or one or two levels down. Its caller names what the rows are. */
export function rowsOf<T extends object = ServerRow>(answer: unknown): T[] {
  const data = isRecord(answer) ? answer.data : undefined;
  const list: T[] = [data, isRecord(data) && data.rows, answer].find(Array.isArray) ?? [];
  return list.filter((row) => isRecord(row) && Boolean(row.id));
}

const AT_ONCE = 100;

/** All of them, a hundred at a time. A server that always gives the first hundred isn't asked for ever. */
export async function listAllInstitutions<T extends { id?: unknown } = ServerRow>(path: string): Promise<T[]> {
  const found = new Map<unknown, T>();
  for (;;) {
    const known = found.size;
    const page = rowsOf<T>(await apiClient.get(known > 0 ? `${path}&offset=${known}` : path));
    for (const row of page) found.set(row.id, row);
    if (page.length < AT_ONCE || found.size === known) return [...found.values()];
  }
}

function storedRowsOf(answer: unknown): ServerRow[] {
  const now = nowIso();
  return rowsOf(answer).map((row) => ({
    ...row,
    created_at: row.created_at ?? now,
    updated_at: row.updated_at ?? now,
  }));
}

/** The outlet that an institution buys from; empty when it names none. */
export const institutionOutletStoreId = (institution: { outlet_store_id?: unknown; store_id?: unknown }): string =>
  String(institution.outlet_store_id || institution.store_id || '');

const named = (row: ServerRow) => ({ id: String(row.id), name: String(row.name ?? '') });

export async function fetchInstitutions(storeId: string): Promise<Institution[]> {
  const outlet = storeId && `store_id=${encodeURIComponent(storeId)}&`;
  const rows = storedRowsOf(await listAllInstitutions(`/institutions/me?${outlet}limit=${AT_ONCE}`)).filter(
    (row) => !storeId || (institutionOutletStoreId(row) || storeId) === storeId,
  );
  const stored = rows.map((row) => ({ ...row, minimum_order_cents: row.minimum_order_cents ?? 0 }));
  await onTurn('keepInstitutions', (db) => upsertInstitutions(db, stored));
  return rows.map((row) => ({ ...named(row), is_branch: row.is_branch }));
}

export async function fetchDepartments(institutionId: string): Promise<Department[]> {
  const rows = storedRowsOf(await apiClient.get(`/institutions/${encodeURIComponent(institutionId)}/departments`));
  const stored = rows.map((row) => ({ ...row, institution_id: institutionId }));
  await onTurn('keepDepartments', (db) => upsertDepartments(db, stored));
  return rows.map((row) => ({ ...named(row), assigned_dates: row.assigned_dates }));
}
