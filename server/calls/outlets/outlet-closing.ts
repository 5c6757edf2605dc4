/*
 * Announces that an outlet closes, stops new sales there at once, and can undo both. Closing and
 * cancelling ask for the same proof: the outlet's typed name and a reason. Closing remembers in
 * `sold_before_closing` whether the outlet was selling, and cancelling restores that.
 */
import { atNamedOutlet } from '../../auth/access';
import { closureOf } from '../../books/closing';
import type { StoreRow } from '../../data/rows';
import { badRequest } from '../../http/errors';
import { type Input, optionalTime, requiredText } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const LEAST_REASON = 8;
/**
 * Capitals and spaces at the ends don't matter when the typed name is compared.
 */
const plain = (name: string) => name.trim().toLowerCase();

/** Closing an outlet, and taking that back. Both are the owner's alone. */
export function outletClosingCalls(routes: Router, services: Services): void {
  const { store } = services;

  function reasonOf(body: Input, outlet: StoreRow): string {
    if (plain(requiredText(body, 'typed_store_name')) !== plain(outlet.name))
      throw badRequest('The store name doesn’t match.', { errors: { typed_store_name: 'the name of the outlet' } });
    const reason = requiredText(body, 'reason');
    // The length is counted in characters, so 8 are enough and 7 are refused.
    if (reason.length < LEAST_REASON)
      throw badRequest(`Give a reason of at least ${LEAST_REASON} characters.`, { errors: { reason: 'longer' } });
    return reason;
  }

  routes.get('/stores/:storeId/closure', (call) =>
    closureOf(store, atNamedOutlet(services, call, ['settings:read', 'settings:update']).outlet),
  );

  routes.post('/stores/:storeId/close', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'stores:close');
    const closing_reason = reasonOf(call.body, outlet);
    const closing_remove_by_at = optionalTime(call.body, 'remove_by');
    if (!closing_remove_by_at) throw badRequest('Choose the day by which the outlet goes.');
    // Set if the outlet is closing already. A second request then only changes the day and the
    // reason and keeps the time of the first.
    const earlier = outlet.closing_requested_at;
    // `sold_before_closing` is taken from the outlet only the first time. On a second request
    // `accepts_new_commerce` is already false, and reading it again would make the outlet stay
    // shut after cancelling.
    const changed = store.change({ userId: user.id }, (write) =>
      write.put('stores', {
        id: outlet.id,
        closing_requested_at: earlier ?? store.now().toISOString(),
        closing_remove_by_at,
        closing_reason,
        sold_before_closing: earlier ? outlet.sold_before_closing : outlet.accepts_new_commerce !== false,
        accepts_new_commerce: false,
      }),
    );
    return closureOf(store, changed);
  });

  routes.delete('/stores/:storeId/close', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'stores:close');
    reasonOf(call.body, outlet);
    // Sent again after a lost answer.
    if (!outlet.closing_requested_at) return { status: 'cancelled' };
    // An outlet that took no orders before the closing takes none after it either. A missing mark
    // counts as having sold.
    store.change({ userId: user.id }, (write) =>
      write.put('stores', {
        id: outlet.id,
        closing_requested_at: null,
        closing_remove_by_at: null,
        closing_reason: null,
        accepts_new_commerce: outlet.sold_before_closing !== false,
      }),
    );
    return { status: 'cancelled' };
  });
}
