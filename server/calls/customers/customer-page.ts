/*
 * Serves the refunds on a customer's statement and the path of a wish to delete a customer, from a
 * rep's recommendation to the decision. A recommendation needs only the right to update customers;
 * listing and deciding need the right to delete them. Approving deletes the customer by marking
 * the row, takes it off the routes and closes the wish in one change.
 */
import { displayNameOf } from '../../../src/lib/text/person-name';
import { atNamedOutlet, ownRow } from '../../auth/access';
import { DELETE_WISHES, recommendDelete, takeOffRoutes } from '../../books/customers/customers';
import { CLOSED } from '../../books/money/sales';
import type { Row } from '../../data/rows';
import { badRequest, conflict } from '../../http/errors';
import { requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const PATH = '/stores/:storeId/customer-delete-recommendations';
const MOST_SALES = 100;
const SHORTEST_REASON = 5;

/**
 * Asked both when a deletion is recommended and when it is approved, since a customer may run up a
 * debt in between. A balance of 0 or below passes.
 */
function requireDeletable(customer: Row): void {
  if (customer.is_default) throw badRequest('The walk-in customer cannot be deleted.');
  if (Number(customer.credit_balance_cents) > 0) throw conflict('This customer still owes money.');
}

/** The returns for a customer's statement, and the wishes of sales reps to have a customer deleted. */
export function customerPageCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  routes.get('/stores/:storeId/customers/:customerId/statement-refunds', (call) => {
    const { outlet } = atNamedOutlet(services, call, 'customers:read');
    // Splitting an empty text gives one empty id, which the filter removes.
    const asked = (call.query.get('ids') ?? '').split(',').filter(Boolean);
    if (asked.length > MOST_SALES) throw badRequest(`Ask for at most ${MOST_SALES} sales at once.`);
    // Sales and customers that a till hasn't sent yet are unknown here, and have no refunds.
    const saleIds = new Set(asked.filter((id) => store.get('sales', id)?.customer_id === call.params.customerId));
    // Without a known sale of this customer there is nothing to match, so the outlet's
    // transactions are not read.
    const rows: Row[] = saleIds.size > 0 ? store.ofOutlet('transactions', outlet.id) : [];
    const isStanding = (row: Row) => !CLOSED.includes(String(row.payment_status));
    // A return is a transaction with a negative total whose payment_ref names the sale. Those with
    // a closed payment status no longer count.
    const returns = rows.filter(
      (row) => Number(row.total_cents) < 0 && saleIds.has(String(row.payment_ref)) && isStanding(row),
    );
    return {
      data: returns.map(({ id, payment_ref, total_cents, metadata, created_at }) => {
        return { id, sale_id: payment_ref, total_cents, metadata, created_at };
      }),
    };
  });

  /** What is asked for may have been done elsewhere. Nobody decided the wish: it is back if the customer is. */
  const isDone = ({ status, customer_id }: Row) =>
    status === 'pending' && Boolean(store.get('customers', String(customer_id))?.deleted_at);
  // A pending wish whose customer is already deleted is hidden here, while its stored status stays
  // pending.
  const withStatus = (storeId: string, status: string) =>
    store.ofOutlet(DELETE_WISHES, storeId).filter((row) => row.status === status && !isDone(row));

  routes.post(PATH, (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'customers:update');
    const customer: Row = ownRow(store, outlet, 'customers', requiredText(call.body, 'customer_id'), 'customer');
    const reason = requiredText(call.body, 'reason').trim();
    // Measured after trimming, so spaces do not help a reason reach five characters.
    if (reason.length < SHORTEST_REASON) throw badRequest('Say why this customer should be deleted.');
    requireDeletable(customer);
    return { data: store.change({}, (write) => recommendDelete(write, store, customer, { reason, by: user.id })) };
  });

  routes.get(PATH, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'customers:delete');
    const wishes: Row[] = withStatus(outlet.id, call.query.get('status') ?? 'pending');
    return {
      data: wishes.map((wish) => {
        const rep = store.get('users', String(wish.recommended_by));
        // An unknown user or an empty name both come out as null.
        return { ...wish, recommended_by_name: displayNameOf(rep ?? null) || null };
      }),
    };
  });

  // Makes the handler for either decision. Only the approval touches the customer.
  const decide = (status: 'approved' | 'dismissed') => (call: Call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'customers:delete');
    const wish: Row = ownRow(store, outlet, DELETE_WISHES, call.params.id, 'recommendation');
    // Sending the same decision again returns the wish as it stands, with its first decider and
    // time. The opposite decision is a conflict.
    if (wish.status === status) return { data: wish };
    if (wish.status !== 'pending') throw conflict('This recommendation has been decided already.');
    const customer: Row | undefined = store.get('customers', String(wish.customer_id));
    // Null for a dismissal and also for a customer who is gone already; that approval still closes
    // the wish, without a second deletion.
    const leaves = status === 'approved' && customer && !customer.deleted_at ? customer : null;
    // Done before the change opens, so a refused deletion leaves the wish pending.
    if (leaves) requireDeletable(leaves);
    const at = now().toISOString();
    const data = store.change({}, (write) => {
      // The routes step gets the row that the put returns, which already carries the deletion.
      if (leaves)
        takeOffRoutes(write, store, write.put('customers', { id: leaves.id, is_active: false, deleted_at: at }));
      return write.put(DELETE_WISHES, { id: wish.id, status, decided_by: user.id, decided_at: at });
    });
    return { data };
  };
  routes.post(`${PATH}/:id/approve`, decide('approved'));
  routes.post(`${PATH}/:id/dismiss`, decide('dismissed'));
}
