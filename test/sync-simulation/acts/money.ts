/*
 * Makes the acts that move money or settle debts. Amounts and steps are drawn when the act is
 * made, not when it runs, so title and call agree on them. Payments, credits and cheques taken
 * carry the scene's mark into the till, and find looks for that mark afterwards. The others have
 * no find and so yield no entry.
 */
import { type Act, finding, type Scene } from './act';

/** A customer pays a part of their debts, all of them, or more. */
export function collect({ random, mark, id: customerId }: Scene): Act {
  const cents = random.pick([1200, 3000, 4500, 9000, 15000]);
  return {
    title: `takes ${cents} from ${customerId} (${mark})`,
    run: (till) => till.takePayment(mark, customerId, cents),
    async find(till) {
      // The mark is only looked for somewhere within the notes, unlike in takeCheque, where it has
      // to be the whole note.
      const payment = await finding('credit_transactions', 'instr(notes, ?)', [mark])(till);
      if (!payment) return null;
      // What goes to sales and what goes to the earlier balance lie in two tables. The second half
      // selects NULL as its sale, so both give rows of one shape, and ?1 binds the same payment in
      // both.
      const rows = await till.read(
        `SELECT id, sale_id, amount_cents FROM payment_allocations WHERE credit_transaction_id = ?1 AND status = 'applied'
         UNION ALL
         SELECT id, NULL, amount_cents FROM payment_balance_allocations WHERE credit_transaction_id = ?1 AND status = 'applied'`,
        [payment.id],
      );
      // Null has to be kept apart before the conversion, as String(null) would give the text
      // 'null' and pass for a sale.
      const shares = rows.map(({ id, sale_id, amount_cents }) => ({
        id: String(id),
        saleId: sale_id === null ? null : String(sale_id),
        cents: Number(amount_cents),
      }));
      return { ...payment, shares };
    },
  };
}

/** One sale, wholly. */
export function settle({ random, id }: Scene): Act {
  const type = random.pick(['payment', 'mobile_money'] as const);
  return { title: `collects ${id} by ${type}`, run: (till) => till.settleSale(id, type) };
}

export function enterCredit({ random, mark, customerId }: Scene): Act {
  const cents = random.pick([-5000, -1200, 700, 2500]);
  return {
    title: `enters ${cents} for ${customerId} (${mark})`,
    // Here the mark is the id of the row itself, so find needs no notes.
    run: (till) => till.enterCredit(mark, customerId, cents),
    find: finding('credit_transactions', 'id = ?', [mark]),
  };
}

export function takeCheque({ random, mark, id: customerId }: Scene): Act {
  const cents = random.pick([1200, 4500, 9000]);
  return {
    title: `takes a cheque of ${cents} from ${customerId} (${mark})`,
    run: (till) => till.takeCheque(mark, customerId, cents),
    find: finding('credit_transactions', 'notes = ?', [mark]),
  };
}

export function moveCheque({ random, id }: Scene): Act {
  const step = random.weighted({ deposited: 4, cleared: 5, bounced: 1 });
  return { title: `marks cheque ${id} ${step}`, run: (till) => till.moveCheque(id, step) };
}

export function cashUp({ random }: Scene): Act {
  const cents = random.pick([0, 4500, 20_000]);
  return { title: `counts ${cents} in cash`, run: (till) => till.countCash(cents) };
}
