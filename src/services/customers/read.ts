import { type ReadDb, withLocalDb } from '@/db';
import type { CustomerRow } from '@/db/schema/rows';
import { normalizeDefaultCountry } from '@/lib/customers/phone';

/** A customer with the names of the organisations that they stand for or work at. */
export interface Customer extends CustomerRow {
  institution_name?: string | null;
  institution_is_branch?: number | null;
  employer_institution_name?: string | null;
  department_name?: string | null;
}

export const CUSTOMER_COLUMNS = `c.*, buyer.name AS institution_name, buyer.is_branch AS institution_is_branch,
  employer.name AS employer_institution_name, department.name AS department_name`;

export const customerOrgJoinSql = `
  LEFT JOIN institutions buyer ON buyer.id = c.institution_id AND c.party_type = 'institution'
  LEFT JOIN institutions employer ON employer.id = c.employer_institution_id AND COALESCE(c.party_type, 'person') = 'person'
  LEFT JOIN departments department ON department.id = c.department_id`;

export const SELECT_CUSTOMERS = `SELECT ${CUSTOMER_COLUMNS} FROM customers c ${customerOrgJoinSql}`;

/** Deleted and switched-off customers too. */
export const readCustomer = (db: ReadDb, id: string): Promise<Customer | null> =>
  db.getFirstAsync<Customer>(`${SELECT_CUSTOMERS} WHERE c.id = ?`, [id]);

export const getCustomerById = (id: string): Promise<Customer | null> => withLocalDb((db) => readCustomer(db, id));

export type BalanceSnapshot = Pick<CustomerRow, 'id' | 'credit_balance_cents' | 'updated_at'>;

/** For rows that are on the screen already. */
export async function getCustomerBalanceSnapshots(ids: readonly string[]): Promise<BalanceSnapshot[]> {
  const wanted = ids.filter(Boolean);
  if (wanted.length === 0) return [];
  return withLocalDb((db) =>
    db.getAllAsync<BalanceSnapshot>(
      'SELECT id, credit_balance_cents, updated_at FROM customers WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(wanted)],
    ),
  );
}

export async function readStoreCountryCode(db: ReadDb, storeId: string): Promise<string> {
  const outlet = await db.getFirstAsync<{ country_code: string | null }>(
    'SELECT country_code FROM stores WHERE id = ?',
    [storeId],
  );
  return normalizeDefaultCountry(outlet?.country_code).slice(0, 2);
}

export const storeCountryCode = (storeId: string): Promise<string> =>
  withLocalDb((db) => readStoreCountryCode(db, storeId));
