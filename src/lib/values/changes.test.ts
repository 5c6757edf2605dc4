/*
 * Checks that a save carries only what was touched in the form, and that laying it over a newer
 * record or list keeps the work of others.
 */
import { expect, it } from 'vitest';
import { changesSince, hasChanges, laidOver, withOthersRows } from './changes';

const opened = { name: 'Hilltop', phone: null, tags: ['a', 'b'], days: [1, 2], isActive: true, place: { lat: 1 } };

// Null and undefined are the same, and so is a list in another order. Fields that the form lacks,
// as in the third case, aren't compared.
it.each([
  ['nothing', { ...opened, phone: undefined, tags: ['b', 'a'], place: { lat: 1 } }, {}],
  ['an emptied field', { ...opened, name: null }, { name: null }],
  ['a switch and a place', { isActive: false, place: { lat: 2 } }, { isActive: false, place: { lat: 2 } }],
  ['what went into a list and out of it', { tags: ['b', 'c'] }, { tags: { added: ['c'], removed: ['a'] } }],
])('names %s', (_, form, changes) => {
  expect(changesSince(opened, form)).toEqual(changes);
  expect(hasChanges(changesSince(opened, form))).toBe(Object.keys(changes).length > 0);
});

it('leaves to a colleague what only they have changed', () => {
  const colleague = { ...opened, name: 'Hilltop Hotel', isActive: false, tags: ['b', 'd'] };
  const changes = changesSince(opened, { ...opened, phone: '020', tags: ['a', 'b', 'c'] });
  // The colleague's removal of "a" holds, because the change only says that "c" was added.
  expect(laidOver({ ...colleague, phone: '' }, changes)).toEqual({ ...colleague, phone: '020', tags: ['b', 'd', 'c'] });
});

const stops = (ids: string) => [...ids].map((id) => ({ id }));

// Opened as abc, now cabd. While the order here is untouched, that of now wins; "bac" and "aebc"
// change it, so they stand as they are, with "d" behind them.
it.each([
  ['what a colleague has put first stays first', 'abc', 'cabd'],
  ['what was added here comes last', 'abce', 'cabde'],
  ['what was taken out here is gone', 'bc', 'cbd'],
  ['an order that was changed here holds', 'bac', 'bacd'],
  ['what was put in between here stays there', 'aebc', 'aebcd'],
])('of a list that is saved whole, %s', (_, here, saved) => {
  expect(withOthersRows('id', { opened: stops('abc'), rows: stops(here) }, stops('cabd'))).toEqual(stops(saved));
});
