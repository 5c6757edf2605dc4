/*
 * Checks which link values come back as a trimmed path, an array being judged by its first entry,
 * and which give null.
 */
import { expect, test } from 'vitest';
import { sanitizeReturnTo } from './return-path';

test.each([
  [' /merchant/products ', '/merchant/products'],
  [['/a', '//b'], '/a'],
  ['merchant/products', null],
  ['//evil.example', null],
  ['/\\evil.example', null],
  ['/a\tb', null],
  ['https://evil.example', null],
  [undefined, null],
])('%j leads back to %j', (value, path) => {
  expect(sanitizeReturnTo(value)).toBe(path);
});
