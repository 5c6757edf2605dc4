/*
 * Checks which positions are accepted as a customer's pin and when a pin gets a warning for its
 * town. It also covers what an edit of a customer sends, and how a department's days are worded.
 */
import { expect, it } from 'vitest';
import { formatAssignedDates } from './departments';
import { buildUpdateCustomerInput } from './form-input';
import { customerPinTownWarning, optionalCustomerCoordinates } from './pin';

it('takes only a whole position on the globe for a pin', () => {
  expect(optionalCustomerCoordinates(0, 0)).toEqual({ latitude: 0, longitude: 0 });
  expect(optionalCustomerCoordinates('5.6', '-0.18')).toEqual({ latitude: 5.6, longitude: -0.18 });
  // Each pair has one bad half, which must spoil the whole. An empty text would pass as 0 if it
  // went straight into Number.
  for (const [latitude, longitude] of [
    [91, 0],
    [0, 181],
    [null, 1],
    ['', 1],
    ['abc', 1],
  ]) {
    expect(optionalCustomerCoordinates(latitude, longitude)).toBeNull();
  }
});

// The longitude is fixed, so the latitude alone sets the distance: 6.052 and 6.055 lie on either
// side of the 50 km limit. "Nowhere" is no known town, so only the Ghana check can speak there.
// The last row turns that check off to reach the distance text.
it.each([
  ['Accra', 6.052, true, null],
  ['Accra', 6.055, true, 'about 50 km from Accra.'],
  [' Cape  COAST, Pedu', 6.055, true, 'from Cape  COAST, Pedu.'],
  ['Nowhere', 6.055, true, null],
  ['Nowhere', 11.4, true, 'outside Ghana'],
  ['Accra', 16.705, false, 'about 1,234 km'],
])('%s at latitude %d', (town, latitude, checkGhanaBounds, text) => {
  expect(customerPinTownWarning(town, latitude, -0.187, { checkGhanaBounds })).toEqual(
    text && expect.stringContaining(text),
  );
});

it('an edit leaves alone a pin that it doesn’t name, or a colleague’s new one would go', () => {
  expect(buildUpdateCustomerInput({ name: 'Yaa', notes: 'Rings twice' })).toEqual({
    name: 'Yaa',
    notes: 'Rings twice',
  });
});

it('an edit clears a pin, keeps an emptied text, and gives a person an employer', () => {
  expect(
    buildUpdateCustomerInput({ name: ' Yaa ', email: ' ', partyType: 'person', institution_id: 'ridge', pin: null }),
  ).toEqual({
    name: 'Yaa',
    employer_institution_id: 'ridge',
    latitude: null,
    longitude: null,
  });
});

// Days arrive as a list or as its JSON text. 0, 32 and 2.5 are no days of a month and drop out;
// the rest are sorted.
it.each([
  [[15, 1], '1st and 15th of every month'],
  ['[12, 22, 3, 0, 32, 2.5]', '3rd, 12th, and 22nd of every month'],
  ['soon', null],
])('a department’s days %j read %s', (days, text) => expect(formatAssignedDates(days)).toBe(text));
