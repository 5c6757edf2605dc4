/*
 * Gives the rules for customers and the tables around them. Only customers are planned before they
 * are written: the stored rows and the unsent money are read first, changes older than the stored
 * version drop out, and the rest are completed with what the device knows. The other tables go
 * straight to a general rule or their own writer.
 */
import { mapRows } from '@/db/mapped-row';
import { customerInstitutionFieldsForUpsert } from '@/lib/sync/review/institution-link';
import type { ServerRow } from '@/lib/values/server-row';
import { upsertDepartments, upsertInstitutions } from '@/services/customers/institution-rows';
import { applyCustomerProfileRow } from '@/services/sync/sync-apply/customer-profiles';
import type { RowChange, TableRule } from '../row-change';
import { storedAsSent, writeMapped, writtenBy } from './rule';

/**
 * planCustomer relies on preserveIfNull: it sends a null credit_balance_cents to mean that the
 * stored balance stays. Without that entry the null would be written over it.
 */
const CUSTOMERS = mapRows('customers', {
  aliases: { store_id: ['tenant_id'] },
  filledColumns: [
    'name',
    'employer_institution_id',
    'department_id',
    'created_by',
    'primary_owner_id',
    'version',
    'deleted_at',
  ],
  defaults: {
    name: 'Unknown Customer',
    total_purchases_cents: 0,
    total_visits: 0,
    is_default: 0,
    is_active: 0,
    version: 1,
  },
  skipOnUpdate: ['created_at'],
  preserveIfNull: ['store_id', 'credit_balance_cents'],
});

/** What a pulled customer may leave out, and the device then goes on knowing. */
interface KnownCustomer extends ServerRow {
  /**
   * Like institution_id, this isn't copied by planCustomer itself but handed to
   * customerInstitutionFieldsForUpsert.
   */
  readonly party_type?: unknown;
  readonly institution_id?: unknown;
  readonly created_by?: unknown;
  readonly primary_owner_id?: unknown;
  readonly profile_id?: unknown;
  readonly town?: unknown;
  /**
   * Serves the comparison in write; planCustomer doesn't carry it over.
   */
  readonly version?: unknown;
}

const customers: TableRule = {
  ...storedAsSent('customers'),
  async write(run, changes) {
    // The ids travel as one JSON array, so a single query with one bound value does for any number
    // of changes.
    const stored = await run.db.getAllAsync<KnownCustomer & { id: string }>(
      `SELECT id, party_type, institution_id, created_by, primary_owner_id, profile_id, town, version FROM customers
       WHERE id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(changes.map(({ id }) => id))],
    );
    // A customer not stored yet is missing here; its version then compares as NaN and the change
    // passes. With a stored 5, a 4 is dropped and a 5 goes on.
    const known = new Map<string | null, KnownCustomer>(stored.map((customer) => [customer.id, customer]));
    const { customerIds: withUnsentMoney } = await run.openCredit();
    // A push has told of a later version, which is on a page to come. An edit made meanwhile must not start from this one.
    const current = changes.filter(({ id, row }) => !(Number(row.version) < Number(known.get(id)?.version)));
    const planned = current.map((change): RowChange => {
      const row = planCustomer(change.row, known.get(change.id), withUnsentMoney.has(String(change.id)));
      // The stored rows were read before anything was written, so a second change of the same
      // customer must build on the first one's plan. If the first brings a town and the second
      // leaves it out, the town stays.
      known.set(change.id, row);
      return { ...change, row };
    });
    await writeMapped(run, CUSTOMERS, planned);
  },
};

/** A balance that unsent money of this device has moved stays: the server's lacks that money. */
function planCustomer(row: ServerRow, known: KnownCustomer | undefined, keepsBalance: boolean): KnownCustomer {
  // Known values come first and give way to whatever the row contains, even a null; only a field
  // that is absent falls back on them.
  return {
    created_by: known?.created_by,
    primary_owner_id: known?.primary_owner_id,
    profile_id: known?.profile_id,
    town: known?.town,
    ...row,
    ...customerInstitutionFieldsForUpsert(row, known),
    credit_balance_cents: keepsBalance ? null : (row.credit_balance_cents ?? null),
  };
}

export const CUSTOMER_TABLES: Readonly<Record<string, TableRule>> = {
  institutions: writtenBy('institutions', upsertInstitutions),
  institution_outlet_terms: storedAsSent('institution_outlet_terms'),
  departments: writtenBy('departments', upsertDepartments),
  customer_profiles: writtenBy('customer_profiles', applyCustomerProfileRow),
  customer_profile_contacts: writtenBy('customer_profile_contacts', applyCustomerProfileRow),
  customers,
};
