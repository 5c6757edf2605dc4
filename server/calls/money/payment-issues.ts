/*
 * Lists payments that were received without a sale to belong to, and lets a reviewer close them
 * with a reason. An issue is no row of its own: it is worked out from the payment on each request,
 * and resolving adds fields to that payment. Both routes use the same isIssue test, so what can be
 * listed is also what can be resolved.
 */
import { atNamedOutlet } from '../../auth/access';
import type { Row } from '../../data/rows';
import { badRequest, notFound } from '../../http/errors';
import { requiredText } from '../../http/input';
import { pageOf } from '../../http/query';
import type { Router } from '../../http/router';
import { PAYMENTS } from '../../payments/settle';
import type { Services } from '../../services';

const REVIEW = 'reconciliation:review';
const SHORTEST_REASON = 5;
/** By then a till that took a card beside store credit has sent its sale, unless it has no network. */
const SALE_COMES_WITHIN_MS = 15 * 60_000;

/** Money that was received and belongs to nothing: somebody has to give it back. */
export function paymentIssueCalls(routes: Router, services: Services): void {
  const { store } = services;

  const isIssue = (payment: Row) => payment.status === 'double_payment_flagged' || isCardWithoutSale(payment);

  // Only a paid card payment without a sale_id can qualify. The sale a till records itself points
  // back through payment_ref, so that is looked up before the payment counts as left over.
  function isCardWithoutSale({ id, method, status, sale_id, created_at }: Row): boolean {
    if (method !== 'card' || status !== 'paid' || sale_id) return false;
    // Strictly later: at exactly fifteen minutes the payment is not an issue yet. A created_at
    // that cannot be parsed gives NaN and is never late.
    const isLate = store.now().getTime() - Date.parse(String(created_at)) > SALE_COMES_WITHIN_MS;
    return isLate && store.having('sales', 'payment_ref', id).length === 0;
  }

  // Expects a payment that passed isIssue. That is why the status 'paid' alone is enough to call
  // it card_without_sale.
  const shown = (payment: Row) => {
    const customer = store.get('customers', String(payment.customer_id));
    return {
      id: payment.id,
      type: payment.status === 'paid' ? 'card_without_sale' : 'paid_twice',
      state: payment.resolved_at ? 'resolved' : 'open',
      amount_cents: payment.amount_cents,
      payment_ref: payment.id,
      sale_id: payment.sale_id ?? null,
      customer_name: customer?.name ?? null,
      phone: payment.phone ?? null,
      created_at: payment.created_at,
      resolved_at: payment.resolved_at ?? null,
      resolution_reason: payment.resolution_reason ?? null,
    };
  };

  routes.get('/stores/:storeId/commerce/reconciliation-issues', (call) => {
    const { outlet } = atNamedOutlet(services, call, REVIEW);
    const state = call.query.get('state') ?? 'open';
    // The state is derived in shown, so the filter on it has to come after the map. Newest come
    // first.
    const issues = store
      .having(PAYMENTS, 'store_id', outlet.id)
      .filter(isIssue)
      .map(shown)
      .filter((issue) => state === 'all' || issue.state === state)
      .sort((a, b) => String(b.created_at).localeCompare(String(a.created_at)));
    return { issues: pageOf(call, issues) };
  });

  routes.post('/stores/:storeId/commerce/reconciliation-issues/:issueId/resolve', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, REVIEW);
    const payment = store.get(PAYMENTS, String(call.params.issueId));
    // An unknown id, a payment of another outlet and a payment that is no issue get the same
    // answer.
    if (!payment || payment.store_id !== outlet.id || !isIssue(payment)) throw notFound('There is no such issue.');
    // Cut before it is compared and stored, so an overlong key still matches itself when the
    // request is repeated.
    const key = requiredText(call.body, 'idempotencyKey').slice(0, 100);
    const reason = requiredText(call.body, 'reason').slice(0, 1000);
    if (reason.length < SHORTEST_REASON) throw badRequest('Give a reason of at least five characters.');
    // A repeat with the key that resolved the issue counts as success. Another key gets ok false
    // as a normal answer, and the first reason stays.
    if (payment.resolved_at)
      return payment.resolution_key === key
        ? { ok: true, idempotent: true }
        : { ok: false, reason: 'Somebody else has resolved this issue.' };
    const at = store.now().toISOString();
    const resolution = { resolved_at: at, resolved_by: user.id, resolution_reason: reason, resolution_key: key };
    // The resolution and its audit event go into one change, so neither is saved without the
    // other. The payment's status is not touched, which keeps a resolved issue in the list under
    // its new state.
    store.change({}, (write) => {
      write.put(PAYMENTS, { id: payment.id, ...resolution });
      write.put('audit_events', {
        id: `payment-issue:${payment.id}`,
        store_id: outlet.id,
        reported_by: user.id,
        event: { type: 'payment_issue_resolved', payment_ref: payment.id, reason },
      });
    });
    return { ok: true };
  });
}
