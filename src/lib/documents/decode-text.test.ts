/*
 * Feeds raw bytes to the decoder and expects either the exact text, for marked, unmarked and mixed
 * encodings, or a refusal.
 */
import { expect, it } from 'vitest';
import { decodeBulkImportBytes } from './decode-text';

const CAF = [67, 97, 102];

it.each([
  [[65, 0, 66, 0], 'AB'],
  [[0, 65, 0, 66], 'AB'],
  [[255, 254, 65, 0, 66, 0, 67], 'AB'],
  [[254, 255, 0, 65], 'A'],
  [[239, 187, 191, 65], 'A'],
  [[...CAF, 195, 169, 10, ...CAF, 233, 128], 'Café\nCafé€'],
  [[195, 169, 65, 233, 66], 'éA\uFFFDB'],
  [[65, 239, 191, 189], 'A\uFFFD'],
])('reads the bytes %j as %j', (bytes, text) => {
  expect(decodeBulkImportBytes(Uint8Array.from(bytes))).toBe(text);
});

it.each([
  [[], 'empty'],
  [[80, 75, 3, 4], '.xlsx'],
  [[255, 216, 255], 'photo'],
])('refuses the bytes %j', (bytes, word) => {
  // A string given to `toThrow` need only occur in the message, so one telling word is enough.
  expect(() => decodeBulkImportBytes(Uint8Array.from(bytes))).toThrow(word);
});
