/*
 * Checks the cleaning functions from the smallest to the largest: single keys, query texts,
 * addresses, whole error reports, and data for log lines. Most cases pair an input with its exact
 * result, so they also pin down what must stay untouched. Sign-in parameters vanish from an
 * address together with their keys, while secrets inside free text are replaced by a mask.
 */
import { describe, expect, it } from 'vitest';
import {
  isSensitiveAuthQueryKey,
  redactObservabilityEvent,
  redactSecrets,
  redactSecretText,
  redactSensitiveQueryString,
  scrubSensitiveSearch,
} from './redaction';

// `shipin` ends in `pin` but has none of the listed words before it. The last key has 81
// characters, one over the limit, and so isn't matched at all.
it.each([
  [['Passcode', 'PIN', 'new_pin', 'Staff-PIN', 'Phone Number', 'Login-Phone', 'storeChoices', 'store_list'], true],
  [['pinned', 'shopping', 'phones', 'shipin', '', '--', `passcode${'x'.repeat(73)}`], false],
])('of %j is sensitive: %s', (keys, expected) => {
  // Collects the keys that were judged wrongly, so a failure names them.
  expect(keys.filter((key) => isSensitiveAuthQueryKey(key) !== expected)).toEqual([]);
});

// In the first row the empty `pin` is passed over, `123456` is handed on, and `PIN=9` comes too
// late to count; all three leave the query.
it.each([
  ['?pin=&pin=123456&PIN=9&q=a+b', { search: '?q=a+b', passcode: '123456', phone: null, choices: null }],
  ['phone=0241234567&stores=[]', { search: '', passcode: null, phone: '0241234567', choices: '[]' }],
  ['q=1', { search: '?q=1', passcode: null, phone: null, choices: null }],
  ['', { search: '', passcode: null, phone: null, choices: null }],
])('scrubs %s', (search, expected) => expect(scrubSensitiveSearch(search)).toEqual(expected));

// In the second row the query has no sensitive key, so the text comes back as it was, with its
// blank not re-encoded; what follows `#` isn't examined. The third has no `?` and so no query
// part.
it.each([
  ['/login?passcode=1&next=%2Fhome#top', '/login?next=%2Fhome#top'],
  ['/login?next=%2F home#passcode=1', '/login?next=%2F home#passcode=1'],
  ['passcode=1', 'passcode=1'],
])('cleans the address %s', (text, expected) => expect(redactSensitiveQueryString(text)).toBe(expected));

it('cleans an error report everywhere a secret can hide, and leaves the rest', () => {
  const breadcrumb = {
    category: 'nav',
    message: 'to /a?pin=1&b=2',
    data: { phone: '024', to: '/a?pin=1#c', count: 2 },
  };
  const event = {
    event_id: 'e1',
    transaction: '/login?passcode=1&b=2',
    request: {
      url: 'https://app.example/login?login_pin=1&b=2#form',
      query_string: 'login_pin=1&b=2',
      headers: { Authorization: 'Bearer abc.def', 'X-Staff-Pin': '1', Cookie: 'sid=1', Accept: 'text/html' },
      cookies: { sid: '1' },
    },
    extra: { order: { refresh_token: 'abc', lines: [{ id: 'l1', author: { accessToken: 'abc' } }] } },
    exception: {
      values: [
        { type: 'Error', value: 'refused: Bearer abc.def for {"passcode":"123456","id":"o1"}' },
        {
          type: 'Error',
          value:
            'no wallet of ama.m@shop.example at +233 24 412 3456 or 0244123456, at 1767289515000ms in main-123456789.js',
        },
      ],
    },
    breadcrumbs: [breadcrumb],
  };
  // The same object must come back, since the report is cleaned in place.
  expect(redactObservabilityEvent(event)).toBe(event);
  // Headers go by their normalised name: `X-Staff-Pin` becomes `xstaffpin`, which ends in
  // `staffpin`. The two phone numbers are masked, but the time stays because letters follow its
  // digits, and the file name stays because a hyphen precedes them.
  expect(event).toEqual({
    event_id: 'e1',
    transaction: '/login?b=2',
    request: {
      url: 'https://app.example/login?b=2#form',
      query_string: 'b=2',
      headers: { Accept: 'text/html' },
    },
    extra: { order: { lines: [{ id: 'l1', author: {} }] } },
    exception: {
      values: [
        { type: 'Error', value: 'refused: Bearer [removed] for {"passcode":"[removed]","id":"o1"}' },
        {
          type: 'Error',
          value: 'no wallet of [removed] at [removed] or [removed], at 1767289515000ms in main-123456789.js',
        },
      ],
    },
    breadcrumbs: [{ category: 'nav', message: 'to /a?b=2', data: { to: '/a#c', count: 2 } }],
  });
  expect(redactObservabilityEvent('text')).toBe('text');
});

describe('data for a log line', () => {
  it('carries no secret at any depth and can always be written as JSON', () => {
    const row: Record<string, unknown> = {
      id: 'u1',
      passcode_hash: 'abc',
      Salt: 'abc',
      body: '{"password":"s3\\"cret","items":[1]}',
      url: '/sync?access_token=abc&since=5',
      size: 5n,
      image: new Uint8Array(3),
    };
    // A record that contains itself would otherwise recurse without end.
    row.self = row;
    // An error's message isn't enumerable, so it shows up in the result only because name and
    // message are added explicitly.
    const error = Object.assign(new Error('no'), { payload: { token: 'abc', code: 7 } });
    // `JSON.stringify` throws on a bigint, which is why `5n` has to arrive as the text `5`.
    expect(JSON.parse(JSON.stringify(redactSecrets([row, error])))).toEqual([
      {
        id: 'u1',
        body: '{"password":"[removed]","items":[1]}',
        url: '/sync?access_token=[removed]&since=5',
        size: '5',
        image: '[3 bytes]',
        self: '[circular]',
      },
      { name: 'Error', message: 'no', payload: { code: 7 } },
    ]);
  });

  // The second text is what an engine says about JSON it can't parse; the quoted excerpt is
  // masked, while the single offending character remains.
  it.each([
    ['got eyJhbGciOi.eyJzdWIi.c2ln, then left', 'got [removed], then left'],
    [`Unexpected token 'A', "Ama Mensah"... is not valid JSON`, "Unexpected token 'A', [removed] is not valid JSON"],
  ])('masks what stands in %s', (text, expected) => {
    expect(redactSecretText(text)).toBe(expected);
  });
});
