/*
 * Draws one act at random for a screen with existing orders, debts and cheques, and describes it
 * by a title, a run against the till and a find that looks for its trace. The choices here fall
 * while the act is built, not when it runs, so the title names the same order, amount or step that
 * run passes to the till.
 */
import type { Act, OnScreen } from './acts';
import type { Till } from './device';
import { finding } from './finding';
import type { Random } from './random';

/** Many of these leave nothing of their own to find: the books of all devices are compared in the end. */
const nothing = async () => null;

/** What is done about orders, money and vans that are there already. */
export function manage(random: Random, mark: string, { debtorIds, orderIds, owingIds, chequeIds }: OnScreen): Act {
  // An empty list gets weight 0, because its case picks from that list; the van needs no list, so
  // there is something to draw even on an empty screen. With orders alone the weights are 3, 2, 2
  // and 2, which gives a cancel 3 parts of 9.
  const possible = {
    cancel: orderIds.length > 0 ? 3 : 0,
    'refund missing': orderIds.length > 0 ? 2 : 0,
    edit: orderIds.length > 0 ? 2 : 0,
    settle: owingIds.length > 0 ? 3 : 0,
    cheque: debtorIds.length > 0 ? 2 : 0,
    'move cheque': chequeIds.length > 0 ? 4 : 0,
    'empty van': 2,
  };
  switch (random.weighted(possible)) {
    case 'cancel': {
      const [id, method] = [random.pick(orderIds), random.pick(['cash', 'store_credit'])];
      const run = (till: Till) => till.cancelOrder(mark, id, method);
      const find = finding('sales', "id = ? AND lifecycle_status = 'cancelled'", [id]);
      return { title: `cancels ${id}, ${method} (${mark})`, run, find };
    }
    case 'refund missing': {
      const id = random.pick(orderIds);
      const run = (till: Till) => till.refundMissing(mark, id);
      // The mark is the id of the refund's own row in sales, whereas a cancel is found by the id
      // of the order.
      const find = finding('sales', 'id = ?', [mark], { returnOf: id });
      return { title: `refunds what ${id} lacks (${mark})`, run, find };
    }
    case 'edit': {
      const [id, quantity] = [random.pick(orderIds), random.between(1, 4)];
      const run = (till: Till) => till.editOrder(id, quantity);
      return { title: `edits ${id} to ${quantity} of each`, run, find: nothing };
    }
    case 'settle': {
      const [id, type] = [random.pick(owingIds), random.pick(['payment', 'mobile_money'] as const)];
      return { title: `collects ${id} by ${type}`, run: (till) => till.settleSale(id, type), find: nothing };
    }
    case 'cheque': {
      // 4500 and 9000 equal the opening debts in shop.ts, so a cheque can match one in full; 1200
      // matches neither.
      const [id, cents] = [random.pick(debtorIds), random.pick([1200, 4500, 9000])];
      const run = (till: Till) => till.takeCheque(mark, id, cents);
      const find = finding('credit_transactions', 'notes = ?', [mark]);
      return { title: `takes a cheque of ${cents} from ${id} (${mark})`, run, find };
    }
    case 'move cheque': {
      // Drawn without a look at how far the cheque has come, so the step can be out of turn.
      const [id, step] = [random.pick(chequeIds), random.weighted({ deposited: 4, cleared: 5, bounced: 1 })];
      return { title: `marks cheque ${id} ${step}`, run: (till) => till.moveCheque(id, step), find: nothing };
    }
    case 'empty van': {
      const [missing, isRelease] = [random.between(0, 1), random.chance(0.3)];
      const run = (till: Till) => till.emptyVan(mark, missing, isRelease);
      return { title: `${isRelease ? 'releases' : 'settles'} a van, missing ${missing} (${mark})`, run, find: nothing };
    }
  }
}
