/*
 * Lists an outlet's customers with a balance owing, the largest debt first. For a member whose
 * role is `agent` the list shrinks to customers they own or currently cover for; other roles get
 * it whole.
 */
import { atNamedOutlet } from '../../auth/access';
import { COVERS } from '../../books/customers/customer-owners';
import type { Row } from '../../data/rows';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/** What customers owe: a sales rep hears of their own book, anybody else of the whole outlet. */
export function repCustomerCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/stores/:storeId/customers/outstanding', (call) => {
    const { outlet, user, member } = atNamedOutlet(services, call, 'customers:read');
    // A cover counts while it has neither ended nor been deleted. Gathering the ids once spares a
    // search per customer.
    const covered = new Set(
      store
        .ofOutlet(COVERS, outlet.id)
        .filter((cover) => cover.rep_user_id === user.id && !cover.ends_at && !cover.deleted_at)
        .map((cover) => cover.customer_id),
    );
    const isInBook = (customer: Row) => customer.primary_owner_id === user.id || covered.has(customer.id);
    // Default customers are left out, as is anybody whose balance is zero or below.
    const customers = store
      .ofOutlet('customers', outlet.id)
      .filter((customer) => !customer.deleted_at && !customer.is_default && Number(customer.credit_balance_cents) > 0)
      .filter((customer) => member.role !== 'agent' || isInBook(customer))
      .map(({ id, name, credit_balance_cents }) => ({ id, name, due_cents: credit_balance_cents }))
      .sort((a, b) => Number(b.due_cents) - Number(a.due_cents));
    return { data: { customers } };
  });
}
