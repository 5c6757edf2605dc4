import { BOOK_ID } from '../shop';
import { type Act, type Entry, finding, type Scene } from './act';

const NAMES = ['Abena', 'Yaw', 'Efua', 'Kojo', 'Akosua', 'Kwame'];

const nameIn = ({ random, mark }: Scene) => `${random.pick(NAMES)} ${mark.slice(0, 6)}`;

function edit(table: Entry['table'], id: string, column: string, value: string | number, run: Act['run']): Act {
  return {
    title: `sets ${table}.${column} of ${id} to ${value}`,
    run,
    find: finding(table, `id = ? AND ${column} = ?`, [id, value], { edit: { column, value } }),
  };
}

export function editCustomer(scene: Scene): Act {
  const { random, customerId } = scene;
  const [column, value] = [random.pick(['name', 'town', 'notes']), nameIn(scene)];
  return edit('customers', customerId, column, value, (till) => till.editCustomer(customerId, { [column]: value }));
}

export function renameShelf(scene: Scene): Act {
  const [{ id }, name] = [scene, nameIn(scene)];
  return edit('product_categories', id, 'name', name, (till) => till.renameShelf(id, name));
}

export function addCustomer(scene: Scene): Act {
  const { random, mark } = scene;
  // So few numbers that two devices often add the same person.
  const [name, phone] = [nameIn(scene), `+2332400002${random.between(10, 13)}`];
  return {
    title: `adds ${name} with ${phone}`,
    run: (till) => till.addCustomer(mark, name, phone),
    find: finding('customers', 'notes = ?', [mark]),
  };
}

/** On the product, for this outlet alone, or in the office. What each till asks in the end is compared with the server's prices. */
export function reprice({ random, productId }: Scene): Act {
  const cents = random.between(500, 4500) * 2;
  const what = `${productId} to ${cents}`;
  switch (random.weighted({ till: 3, outlet: 2, office: 2, book: 3 })) {
    case 'till':
      return edit('products', productId, 'price_cents', cents, (till) => till.repriceProduct(productId, cents));
    case 'outlet':
      return { title: `sets ${what} here`, run: (till) => till.repriceHere(productId, cents) };
    case 'book':
      return {
        title: `sets ${what} in the price book`,
        run: (till) => till.repriceInOffice(productId, cents, BOOK_ID),
      };
    case 'office': {
      // Whether or not the answer arrived, it may have the last word.
      const set = { column: 'price_cents', value: cents, isOffice: true };
      const run: Act['run'] = (till) => till.repriceInOffice(productId, cents);
      return {
        title: `sets ${what} in the office`,
        run,
        find: async () => ({ table: 'products', id: productId, edit: set }),
      };
    }
  }
}

/** Visits that were thrown away leave nothing to find. The books of all devices are compared in the end. */
export function visit({ random, mark, customerId }: Scene): Act {
  const step = random.weighted({ 'goes on': 8, discards: 3, 'ends the day': 1, 'ends the others’ days': 1 });
  return { title: `${step} as a rep (${mark})`, run: (till) => till.workInField(customerId, step) };
}
