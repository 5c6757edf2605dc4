import { expect, it } from 'vitest';
import { planProductWindow } from './product-list';

it.each([
  [
    0,
    50,
    [
      { index: 0, offset: 0, limit: 30 },
      { index: 2, offset: 0, limit: 20 },
    ],
  ],
  [
    50,
    50,
    [
      { index: 2, offset: 20, limit: 25 },
      { index: 3, offset: 0, limit: 25 },
    ],
  ],
  [175, 50, []],
])('finds the rows from %i on in the lists that hold them', (offset, limit, windows) => {
  expect(planProductWindow([30, 0, 45, 100], offset, limit)).toEqual(windows);
});
