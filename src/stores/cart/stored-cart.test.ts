import { afterEach, expect, it, vi } from 'vitest';

const KEY = 'pos-cart-storage';

const kept = (cart: object) => JSON.stringify({ state: cart, version: 0 });

function storage(entries: Record<string, string>): Storage {
  const values = new Map(Object.entries(entries));
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
    ...entries,
  } as unknown as Storage;
}

/** The page before has ended, so none of its locks is held. */
async function load() {
  vi.stubGlobal('navigator', {});
  vi.resetModules();
  const { cartRestored, useCartStore } = await import('.');
  await cartRestored;
  return useCartStore.getState();
}

afterEach(() => void vi.unstubAllGlobals());

const saleOf = (tab: string, ...goods: string[]) => ({ tab, items: goods.map((id) => ({ id, quantity: 1 })) });

it.each([
  ['its own sale, whichever tab wrote last', saleOf('first', 'soap'), saleOf('second', 'cocoa'), ['soap']],
  ['its newest sale after a power cut', saleOf('first', 'soap'), saleOf('first', 'soap', 'cocoa'), ['soap', 'cocoa']],
])('a tab comes back from the release before this one with %s', async (_, inTab, onDevice, goods) => {
  vi.stubGlobal('sessionStorage', storage({ [KEY]: kept(inTab) }));
  vi.stubGlobal('localStorage', storage({ [KEY]: kept(onDevice) }));
  expect((await load()).items.map(({ id }) => id)).toEqual(goods);
});

it('a tab comes back with the customer whom it has chosen, also before there are goods', async () => {
  const [own, ofClosedTab] = ['Adwoa', 'Yaa'].map((customerId) => kept({ items: [], checkout: { customerId } }));
  vi.stubGlobal('sessionStorage', storage({ [KEY]: `${KEY}:own` }));
  vi.stubGlobal('localStorage', storage({ [KEY]: ofClosedTab ?? '', [`${KEY}:own`]: own ?? '' }));
  await load();
  expect((await load()).checkout.customerId).toBe('Adwoa');
});

it('the open sale stays kept when another tab repairs the device, which removes all that is kept', async () => {
  const page = new EventTarget();
  const device = storage({ [KEY]: kept(saleOf('a tab', 'soap')) });
  vi.stubGlobal('localStorage', device);
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  await load();
  device.removeItem(KEY);
  page.dispatchEvent(Object.assign(new Event('storage'), { key: KEY, newValue: null }));
  await vi.waitFor(() => expect(device.getItem(KEY)).toContain('soap'));
});

it('a tab whose cart is empty stays empty when it is loaded anew, whatever a closed tab has left', async () => {
  const device = storage({ [KEY]: '', [`${KEY}:closed`]: '' });
  vi.stubGlobal('sessionStorage', storage({}));
  vi.stubGlobal('localStorage', device);
  await load();
  device.setItem(`${KEY}:closed`, kept(saleOf('closed', 'soap')));
  expect((await load()).items).toEqual([]);
});

it('a tab comes back with its whole cart, also where the device had no room for it', async () => {
  const device = storage({ [KEY]: kept(saleOf('a tab', 'soap')) });
  vi.stubGlobal('sessionStorage', storage({}));
  vi.stubGlobal('localStorage', device);
  const { items } = await load();
  const { flushTillPersist, useCartStore } = await import('.');
  const write = vi.spyOn(device, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  useCartStore.setState({ items: [...items, ...items] });
  await expect(flushTillPersist()).rejects.toThrow('full');
  expect((await load()).items).toHaveLength(2);

  write.mockRestore();
  await (await import('.')).flushTillPersist();
  expect(device.getItem(KEY)).toContain('soap","quantity":1},{"id":"soap');
});
