/*
 * Makes the acts on orders, from booking to refund. An order is booked through the till's ordinary
 * sell, with isOrder set, and the later acts get its sale id from the scene. Serving and editing
 * also carry a request, whose isSure is filled in only while the act runs.
 */
import { products } from '../shop';
import { type Act, finding, type Scene } from './act';

/** To be delivered. The goods are on the floor until somebody packs them. */
export function book({ random, mark, customerId }: Scene): Act {
  // Taken from the front of the list, so the first product is in every order, each line with its
  // own quantity.
  const lines = products
    .slice(0, random.between(1, 2))
    .map(({ id: productId }) => ({ productId, quantity: random.between(1, 3) }));
  const tender = random.pick(['cash', 'on_account', 'cod'] as const);
  return {
    title: `books ${mark}, ${tender}, for ${customerId}`,
    run: (till) => till.sell({ mark, lines, customerId, tender, isOrder: true }),
    find: finding('sales', 'notes = ?', [mark]),
  };
}

/** The next step, whatever the last one was. */
export function serve({ random, id }: Scene): Act {
  const isShort = random.chance(0.3);
  // The act and its run share this one object. If serveOrder throws, the assignment is never
  // reached and isSure stays false.
  const request = { saleId: id, isShort, isSure: false };
  return {
    title: `serves ${id}${isShort ? ', short' : ''}`,
    request,
    async run(till) {
      request.isSure = await till.serveOrder(id, isShort);
    },
  };
}

export function editOrder({ random, id }: Scene): Act {
  const request = { saleId: id, quantity: random.between(1, 4), isSure: false };
  return {
    title: `edits ${id} to ${request.quantity} of each`,
    request,
    async run(till) {
      request.isSure = await till.editOrder(id, request.quantity);
    },
  };
}

export function cancel({ random, mark, id }: Scene): Act {
  const method = random.pick(['cash', 'store_credit']);
  return {
    title: `cancels ${id}, ${method} (${mark})`,
    // Found by the order's own id and status, so the mark plays no part in the search.
    run: (till) => till.cancelOrder(mark, id, method),
    find: finding('sales', "id = ? AND lifecycle_status = 'cancelled'", [id]),
  };
}

export const refundMissing = ({ mark, id }: Scene): Act => ({
  title: `refunds what ${id} lacks (${mark})`,
  // The mark becomes the id of the refund's own row, while returnOf names the order.
  run: (till) => till.refundMissing(mark, id),
  find: finding('sales', 'id = ?', [mark], { returnOf: id }),
});
