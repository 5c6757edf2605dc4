import type { StoreRow } from '../data/rows';
import type { Trade } from './trade';

const INSTITUTIONS = [
  { name: 'Ridge Hill Hospital', is_branch: false, units: ['Administration', 'Kitchen', 'Nursing'] },
  { name: 'Akwaaba Savings and Loans', is_branch: true, units: ['Adabraka', 'Makola'] },
];

/** Employers whose people buy at the outlet. */
export function addInstitutions({ write, random }: Trade, outlet: StoreRow): void {
  for (const { units, ...institution } of INSTITUTIONS) {
    const id = random.id();
    const here = { store_id: outlet.id, outlet_store_id: outlet.id, merchant_id: outlet.merchant_id };
    write.put('institutions', { id, ...here, ...institution, status: 'active', minimum_order_cents: 0 });
    for (const name of units) {
      write.put('departments', {
        id: random.id(),
        store_id: outlet.id,
        institution_id: id,
        name,
        assigned_dates: [1, 15],
      });
    }
  }
}
