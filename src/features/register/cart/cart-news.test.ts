import { expect, it } from 'vitest';
import type { CartLine } from '@/lib/cart/records';
import { cartNews } from './cart-news';

const line = (id: string, name: string, quantity: number) => ({ id, name, quantity }) as CartLine;
const [sugar, twoSugars, rice] = [line('s', 'Sugar', 1), line('s', 'Sugar', 2), line('r', 'Rice', 1)];

it.each<[string, CartLine[], CartLine[], string | null, string | null]>([
  ['the first article', [], [sugar], null, 'Sugar: 1 in cart'],
  ['one more of it', [sugar], [twoSugars], 'a', 'Sugar: 2 in cart'],
  ['one taken away', [sugar, rice], [rice], 'a', 'Sugar removed'],
  ['a sale that is resumed', [], [twoSugars, rice], null, '3 items in cart'],
  ['the end of a sale', [sugar], [], 'another', null],
])('tells %s', (_what, before, now, markBefore, news) => {
  expect(cartNews({ items: before, mark: markBefore }, { items: now, mark: 'a' })).toBe(news);
});
