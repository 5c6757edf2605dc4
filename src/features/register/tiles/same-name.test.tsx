// @vitest-environment jsdom
import { act, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';
import { CartLines } from '../cart/CartLines';
import type { RegisterProduct } from '../catalog/register-product';
import { createSellActions } from '../selling/sell-actions';
import { productOf } from '../testing';
import { ProductTile } from './ProductTile';
import { createTileStyles } from './tile-styles';

/**
 * 34 signs without the number, over the 30 that a tile shows whole.
 */
const SHOCK_ABSORBER = 'SHOCK ABSORBER REAR TOYOTA COROLLA';
const stock = { sku: '48530-09821', stock_quantity: 4 };
/**
 * The name ends in the sku, which is how the tile comes to treat those signs as the number.
 */
const product = productOf(`${SHOCK_ABSORBER} 48530-09821`, stock);
/**
 * 25 signs with the number, so it stays in the name on a card.
 */
const short = productOf('WHEEL BEARING 48530-09821', stock);
const actionsRef = { current: createSellActions(null, () => {}) };

/**
 * Stands in for the grid: it makes the styles for the wanted columns at normal text size and holds
 * the clock at 0.
 */
function Tile({ columns, product }: { columns: number; product: RegisterProduct }) {
  const colors = useThemeColor();
  const look = { colors, styles: createTileStyles(colors, columns, 1), currencyCode: 'GHS', now: 0 };
  return <ProductTile {...{ product, actionsRef, ...look }} ignoreStockCap={false} bagScopedRegister={false} />;
}

/** Long texts stand there twice, as they are measured. */
const isShown = (text: string) => screen.queryAllByText(text).length > 0;

it.each([
  ['a row', 1, product, [`48530-09821 ${SHOCK_ABSORBER}`]],
  ['a card', 2, product, [SHOCK_ABSORBER, '48530-09821 · 4 in stock']],
  ['a card that it fits on', 2, short, [short.name, '4 in stock']],
])(
  'a long name doesn’t cut off the number that tells the article from others, in %s',
  (_look, columns, product, texts) => {
    // The store is shared between the cases. A line left by the one before would show the stepper
    // from the start, and the first check would no longer be of an empty cart.
    useCartStore.getState().clearLiveSale();
    renderOnDevice(<Tile {...{ columns, product }} />);
    expect(texts.every(isShown)).toBe(true);
    // Now the stepper appears. In a row it drives out the stock line, so the number must be in the
    // name by then; on a card the stock line has to stay.
    act(() => useCartStore.getState().addToCart({ product }));
    expect(texts.every(isShown)).toBe(true);
  },
);

it('nor in the cart, which cuts other long names', () => {
  useCartStore.getState().clearLiveSale();
  // Just as long, but its sku isn't in the name, so there is no number at the end to save.
  const other = productOf(`${SHOCK_ABSORBER} FROM 2008 TO 2012`, { sku: 'KYB' });
  for (const one of [product, other]) useCartStore.getState().addToCart({ product: one });
  renderOnDevice(<CartLines currencyCode="GHS" width={248} />);
  // An empty value means that the name may take as many lines as it needs. The other name is held
  // to 2.
  const mostLines = ({ name }: { name: string }) => screen.getByText(name).style.getPropertyValue('-webkit-line-clamp');
  expect([product, other].map(mostLines)).toEqual(['', '2']);
});
