/*
 * Makes the acts on stock: adjustments, damage, transfers from the warehouse and work on vans.
 * Only adjusting and damaging have a find, which tells how much moved and where. The rest just
 * call the till with what was drawn.
 */
import { WAREHOUSE_ID } from '../shop';
import { type Act, finding, type Scene } from './act';

// What becomes of vans and transfers shows in the server's books, which all devices must share.

export function adjust({ random, mark, productId }: Scene): Act {
  const change = random.pick([-3, -1, 2, 12]);
  // Without a place the change applies to the floor.
  const place = random.chance(0.4) ? WAREHOUSE_ID : undefined;
  return {
    title: `adjusts ${productId} by ${change} ${place ? 'in the warehouse' : ''} (${mark})`,
    // The mark is the id of the adjustment, so find can repeat the drawn change without reading it
    // back.
    run: (till) => till.adjustStock(mark, productId, change, place),
    find: finding('inventory_adjustments', 'id = ?', [mark], { stock: [{ productId, change, place }] }),
  };
}

/** Damaged goods leave the floor, and are kept apart. */
export function damage({ random, mark, productId }: Scene): Act {
  const quantity = random.between(1, 2);
  return {
    title: `finds ${quantity} of ${productId} damaged (${mark})`,
    run: (till) => till.setAsideDamaged(mark, productId, quantity),
    // Several rows may carry the mark within their reason. Sorted by change, the removal comes
    // first and lends the entry its id. Rows of -2 and 2 give a change of -2 on the floor and one
    // of 2 in isolation.
    async find(till) {
      const moves = await till.read(
        'SELECT id, quantity_change FROM inventory_adjustments WHERE instr(reason, ?) ORDER BY quantity_change',
        [mark],
      );
      const [removed] = moves;
      const stock = moves.map(({ quantity_change }) => {
        const change = Number(quantity_change);
        // Spreading false adds nothing, so a row that isn't positive gets no place at all.
        return { productId, change, ...(change > 0 && { place: 'isolation' }) };
      });
      return removed ? { table: 'inventory_adjustments', id: String(removed.id), stock } : null;
    },
  };
}

/**
 * Within this module the name hides the global fetch.
 */
export function fetch({ random, productId }: Scene): Act {
  const quantity = random.between(1, 6);
  return {
    title: `fetches ${quantity} of ${productId} from the warehouse`,
    run: (till) => till.fetchFromWarehouse(WAREHOUSE_ID, productId, quantity),
  };
}

export function moveIntoVan({ random, mark, productId }: Scene): Act {
  // The sign gives the direction, so a negative quantity is a move the other way.
  const quantity = random.pick([-4, -1, 2, 5]);
  return {
    title: `moves ${quantity} of ${productId} into the van (${mark})`,
    run: (till) => till.moveVanStock(mark, productId, quantity),
  };
}

export function countVan({ random, mark }: Scene): Act {
  const missing = random.between(0, 1);
  return { title: `counts the van, missing ${missing} (${mark})`, run: (till) => till.countVan(mark, missing) };
}

/**
 * Draws nothing and names no van, so which one is approved is left to the till.
 */
export const approveVan = (): Act => ({ title: 'approves a van’s count', run: (till) => till.approveVan() });

export function emptyVan({ random, mark }: Scene): Act {
  // Both are drawn before the act exists, so its title tells what run will do.
  const [missing, isRelease] = [random.between(0, 1), random.chance(0.3)];
  return {
    title: `${isRelease ? 'releases' : 'settles'} a van, missing ${missing} (${mark})`,
    run: (till) => till.emptyVan(mark, missing, isRelease),
  };
}
