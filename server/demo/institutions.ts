/*
 * Writes two institutions for an outlet with one department row per unit, then gives some of the
 * outlet's customers an employer, and last records two past reminder texts to the kitchen. The
 * customers must already be in the store, because employPeople picks from them. The texts come
 * after the employing, so that the recipients are looked up when the kitchen has its people. The
 * texts are written with the store's clock turned back, and it is set to the present again at the
 * end.
 */
import { recipientsOf } from '../books/customers/department-texts';
import type { Row, StoreRow } from '../data/rows';
import { Random } from './random';
import { DAY, type Trade } from './trade';

/**
 * Each entry goes into its institutions row key by key, except units, which become departments. A
 * new key here is therefore a new column there.
 */
const INSTITUTIONS = [
  {
    name: 'Ridge Hill Hospital',
    slug: 'ridge-hill-hospital',
    is_branch: false,
    minimum_order_cents: 20_000,
    notices: 'Deliveries come through the kitchen entrance :: Orders by noon are packed the same day',
    units: ['Administration', 'Kitchen', 'Nursing'],
  },
  {
    name: 'Akwaaba Savings and Loans',
    slug: 'akwaaba-savings',
    is_branch: true,
    minimum_order_cents: 0,
    notices: null,
    units: ['Adabraka', 'Makola'],
  },
];
const REMINDER = 'Adom Wholesale delivers tomorrow. Send us your order by noon and it comes along.';

/** Employers whose people buy at the outlet. */
export function addInstitutions(trade: Trade, outlet: StoreRow): void {
  const { write, random } = trade;
  const departments: Row[] = [];
  for (const { units, ...institution } of INSTITUTIONS) {
    const id = random.id();
    const here = { store_id: outlet.id, outlet_store_id: outlet.id, merchant_id: outlet.merchant_id };
    write.put('institutions', { id, ...here, ...institution, status: 'active' });
    for (const name of units) {
      const unit = { id: random.id(), store_id: outlet.id, institution_id: id, name, assigned_dates: [1, 15] };
      departments.push(write.put('departments', { ...unit, sms_slot_1: name === 'Kitchen' ? REMINDER : null }));
    }
  }
  employPeople(trade, outlet, departments);
  const kitchen = departments.find(({ name }) => name === 'Kitchen');
  // The texts draw their ids from a generator of their own, so they don't shift the numbers that
  // later code gets from trade.random.
  if (kitchen) remindTwice({ ...trade, random: new Random(3119) }, outlet, kitchen);
}

/** Every third person works somewhere. */
function employPeople({ store, write }: Trade, outlet: StoreRow, departments: readonly Row[]): void {
  const people = store.ofOutlet('customers', outlet.id).filter((row) => row.party_type === 'person' && !row.is_default);
  // Positions 1, 4, 7 and so on are taken, then counted afresh from 0. With five departments the
  // first person gets department 1, the second 2, and the fifth wraps round to 0.
  for (const [index, { id }] of people.filter((_, at) => at % 3 === 1).entries()) {
    const unit = departments[(index + 1) % departments.length];
    write.put('customers', { id, employer_institution_id: unit?.institution_id, department_id: unit?.id });
  }
}

function remindTwice({ store, write, random, setClock }: Trade, outlet: StoreRow, department: Row): void {
  // Read once before the clock moves, so that 30 and 14 days both count back from the same moment.
  const now = store.now();
  for (const daysAgo of [30, 14]) {
    setClock(new Date(now.getTime() - daysAgo * DAY));
    const recipients = recipientsOf(store, outlet, department.id).recipients;
    write.put('department_texts', {
      id: random.id(),
      store_id: outlet.id,
      institution_id: department.institution_id,
      department_id: department.id,
      slot_key: 'sms_slot_1',
      content_snapshot: REMINDER,
      hubtel_status: 'delivered',
      requested_count: recipients.length,
      submitted_count: recipients.length,
      failed_count: 0,
      recipients: recipients.map((one) => ({ ...one, status: 'delivered' })),
    });
  }
  setClock(now);
}
