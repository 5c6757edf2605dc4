import { afterEach, expect, it, vi } from 'vitest';

const KEY = 'pos-cart-storage';

function storage(cart: object): Storage {
  const kept = new Map([[KEY, JSON.stringify({ state: cart, version: 0 })]]);
  return {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
    [KEY]: '',
  } as unknown as Storage;
}

afterEach(() => void vi.unstubAllGlobals());

const saleOf = (tab: string, ...goods: string[]) => ({ tab, items: goods.map((id) => ({ id, quantity: 1 })) });

it.each([
  ['its own sale, whichever tab wrote last', saleOf('first', 'soap'), saleOf('second', 'cocoa'), ['soap']],
  ['its newest sale after a power cut', saleOf('first', 'soap'), saleOf('first', 'soap', 'cocoa'), ['soap', 'cocoa']],
])('a tab comes back from the release before this one with %s', async (_, inTab, onDevice, goods) => {
  vi.stubGlobal('sessionStorage', storage(inTab));
  vi.stubGlobal('localStorage', storage(onDevice));
  vi.resetModules();
  const { cartRestored, useCartStore } = await import('.');
  await cartRestored;
  expect(useCartStore.getState().items.map(({ id }) => id)).toEqual(goods);
});
