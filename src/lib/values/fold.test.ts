/*
 * Checks that a search finds a text however its accents and ligatures are typed, and that an empty
 * search finds everything, even null.
 */
import { expect, it } from 'vitest';
import { textSearch } from './fold';

it.each([
  ['Mariam Traoré', ['traore', ' TRAORÉ ', 'Traore\u0301', ''], ['traora']],
  ['MARIAM TRAORE', ['Traoré'], []],
  ['Œufs, plateau de 30', ['oeufs', 'œufs', '30'], ['ufs de']],
  ['Nkatiɛ', ['nkatie'], []],
  ['한소라', ['한소라'], ['한소리']],
  [null, [''], ['a']],
])('“%s” is found by %j, and not by %j', (text, finds, misses) => {
  // Comparing lists makes a failure name the search that went wrong.
  expect(finds.filter((typed) => !textSearch(typed)(text))).toEqual([]);
  expect(misses.filter((typed) => textSearch(typed)(text))).toEqual([]);
});
