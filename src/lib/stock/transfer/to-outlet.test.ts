/*
 * Checks what stops a transfer from a warehouse to an outlet, and the text shown before receiving.
 * Each case swaps one part of a sound draft and expects the message that comes first, or none.
 */
import { expect, it } from 'vitest';
import { TRANSFER_WHOLE_UNIT_MESSAGE } from '@/lib/quantities/entry';
import type { StockloomProduct } from '@/lib/stock/workspace';
import { outletTransferProblem, receiveConfirmationText } from './to-outlet';

const milo: StockloomProduct = {
  id: 'milo',
  name: 'Milo',
  sku: '',
  barcode: '',
  unitCostGhs: 0,
  unitPriceGhs: 0,
  reorderFloor: 10,
  uoms: [
    { id: 'pc', label: 'pc', factor: 1 },
    { id: 'ctn', label: 'Carton', factor: 12 },
  ],
  imageUrl: null,
  imageThumbnailUrl: null,
  imagePath: null,
};
const products = new Map([[milo.id, milo]]);
/**
 * 28 lies on the edge: 2 cartons of 12 and 4 pieces use it up and pass, while a fifth piece makes
 * 29 and is refused.
 */
const balances = new Map([['milo', { w: 28 }]]);
/**
 * Rows of one product share a key here, which does no harm as the checks don't read it.
 */
const line = (productId: string, qtyByUom: Record<string, number>) => ({ key: productId, productId, qtyByUom });
const cartons = line('milo', { ctn: 2 });

it.each([
  ['a source', { fromPlaceId: '' }, 'Please select a source warehouse'],
  ['a destination', { toStoreId: '' }, 'Please select a destination store'],
  ['goods', { lines: [line('', {})] }, 'Please add items to transfer'],
  ['a quantity on every row', { lines: [cartons, line('milo', { pc: 0 })] }, 'Please modify or remove incomplete rows'],
  ['whole cartons', { lines: [line('milo', { ctn: 1.5 })] }, TRANSFER_WHOLE_UNIT_MESSAGE],
  [
    'the stock for all rows together',
    { lines: [cartons, line('milo', { pc: 5 })] },
    'Not enough stock at warehouse for Milo. Need 29 base units; have 28.',
  ],
  ['nothing more', { lines: [cartons, line('milo', { pc: 4 })] }, undefined],
])('a transfer needs %s', (_, change, message) => {
  // The change is spread last, so it replaces the sound value of the same field.
  const draft = { fromPlaceId: 'w', toStoreId: 's', lines: [cartons], ...change };
  const problem = outletTransferProblem(draft, products, balances);
  if (message) expect(problem?.message).toContain(message);
  else expect(problem).toBeNull();
});

it('tells what receiving will do', () => {
  // The stock after receiving is 3 + 24 = 27. The SKU is told only for a product that is to be
  // created.
  const incoming = { name: 'Milo', sku: 'M1', incoming_quantity: 24, current_stock: 3 };
  expect(receiveConfirmationText({ toCreate: [incoming], toUpdate: [incoming] })).toBe(
    'New Products (will be created):\n• Milo (M1) - 24 units\n\nExisting Products (will be updated):\n• Milo - Stock: 3 → 27',
  );
  expect(receiveConfirmationText({ toCreate: [], toUpdate: [] })).toBe('No items to receive.');
});
