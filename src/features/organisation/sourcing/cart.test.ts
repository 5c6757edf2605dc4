/*
 * Checks the cart rules against the sample sellers: the minimum quantity, and the split of a cart
 * into orders.
 */
import { expect, it } from 'vitest';
import { ordersFor, withOffer, withQuantity } from './cart';
import { offersOfSeller } from './sample';

/**
 * Relies on the order of the sample offers: densu lists kola before water.
 */
const [kola, water] = offersOfSeller('densu');
const [rice] = offersOfSeller('volta');
if (!kola || !water || !rice) throw new Error('the sample has changed');

it('never holds less of an offer than its seller sells', () => {
  const once = withOffer([], kola, 5);
  expect(once).toMatchObject([{ qty: 10 }]);
  // With no quantity given, the offer's minimum of 10 is added to the 10 already there.
  expect(withOffer(once, kola)).toMatchObject([{ qty: 20 }]);
  expect(withQuantity(once, kola.id, 9.5)).toMatchObject([{ qty: 10 }]);
});

it('makes one order a seller', () => {
  const lines = withOffer(withOffer(withOffer([], kola), rice), water);
  // Densu comes to 10 × 78 + 20 × 30 = 1380, and volta to 5 × 438 = 2190.
  expect(ordersFor(lines, 'tema', new Date('2026-03-01T23:30:00Z'))).toMatchObject([
    {
      id: 'po-mock-1772407800000-0',
      totalGhs: 1380,
      placedAt: '2026-03-01',
      lineSummary: 'Kola Star 500 ml ×10 · Aburi spring water 750 ml ×20',
      deliveryCode: expect.stringMatching(/^\d{6}$/),
    },
    { id: 'po-mock-1772407800000-1', totalGhs: 2190 },
  ]);
});
