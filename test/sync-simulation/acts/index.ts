/*
 * Turns what a till shows into one random act. Each row of the table holds a weight, the maker of
 * an act and, where the act needs a subject, the on-screen list to draw it from. Rows whose list
 * is empty drop out before the draw. The chosen maker then gets a scene with a fresh mark.
 */
import type { Random } from '../random';
import { products } from '../shop';
import type { Act, OnScreen, Scene } from './act';
import { cashUp, collect, enterCredit, moveCheque, settle, takeCheque } from './money';
import { book, cancel, editOrder, refundMissing, serve } from './orders';
import { addCustomer, editCustomer, renameShelf, reprice, visit } from './records';
import { sell, takeBack, undo } from './sales';
import { adjust, approveVan, countVan, damage, emptyVan, fetch, moveIntoVan } from './stock';

/** All that people do, how often, and what there has to be for it. */
const ACTS: readonly [weight: number, act: (scene: Scene) => Act, about?: keyof OnScreen][] = [
  [10, sell],
  [2, undo, 'sales'],
  [4, collect, 'debtors'],
  [2, enterCredit],
  [1.5, takeCheque, 'debtors'],
  [3, moveCheque, 'cheques'],
  [2, settle, 'owing'],
  [1, cashUp],

  [3, book],
  [8, serve, 'orders'],
  [2, cancel, 'orders'],
  [1.5, editOrder, 'orders'],
  [1.5, refundMissing, 'orders'],
  [2, takeBack, 'delivered'],

  [3, adjust],
  [1, damage],
  [1, fetch],
  [1.3, moveIntoVan],
  [1, countVan],
  [1, approveVan],
  [1.5, emptyVan],

  [4, editCustomer],
  [4, reprice],
  [2, renameShelf, 'shelves'],
  [2, addCustomer],
  [5, visit],
];

export function chooseAct(random: Random, onScreen: OnScreen): Act {
  const possible = ACTS.filter(([, , about]) => !about || onScreen[about].length > 0);
  // The keys are places in the filtered list, not in ACTS. With debtors but no sales on screen,
  // undo drops out and key 1 stands for collect, with weight 4. Object keys are strings, hence the
  // Number below.
  const weights = Object.fromEntries(possible.map(([weight], index) => [index, weight]));
  const [, act = sell, about] = possible[Number(random.weighted(weights))] ?? [];
  return act({
    random,
    mark: random.uuid(),
    productId: random.pick(products).id,
    customerId: random.pick(onScreen.customers),
    id: about ? random.pick(onScreen[about]) : '',
  });
}
