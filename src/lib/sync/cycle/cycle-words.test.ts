/*
 * Checks the tone and the sentence that describeSyncResult gives for a finished sync, using plain
 * result objects. The cases cover log messages swapped for friendlier words, uploads made before a
 * failure, and successes that still leave something to do.
 */
import { expect, it } from 'vitest';
import { describeSyncResult } from './cycle-words';

// A string in the last column has to occur in the answer, and a pattern has to match it. The 502
// and 511 rows also begin with "Pull failed", so they hold only while the non-JSON patterns stand
// before that one in the word list. The blank message is trimmed to nothing and gets the general
// sentence.
it.each([
  ['success', null, 'success', 'Everything is up to date.'],
  ['skipped', 'API rate limited (wait 12s)', 'info', 'The server is busy. Sync goes on by itself in a moment.'],
  ['skipped', 'Device access paused (device_blocked)', 'error', 'This phone was blocked. Ask the owner.'],
  ['failed', 'Sync cycle watchdog timed out after 120000ms', 'error', /^Sync took too long/],
  ['failed', 'Pull failed: The server refused this (500).', 'error', /^What is new online could not be loaded/],
  ['failed', 'Pull failed: The server sent a non-JSON response (511).', 'error', /^Something else answered/],
  ['failed', 'Pull failed: The server sent a non-JSON response (502).', 'info', /^The server is busy/],
  ['failed', 'Could not reach Vesk. Check your connection and try again.', 'error', /^Could not reach Vesk/],
  ['failed', ' ', 'error', 'Sync failed. Try again in a moment.'],
])('tells a person about a sync that ended as %s (%s)', (status, errorMessage, tone, text) => {
  const answer = describeSyncResult({ status, succeeded: 0, errorMessage });
  expect(answer.tone).toBe(tone);
  expect(answer.text).toMatch(text);
});

it('tells what went up before a sync failed', () => {
  const answer = describeSyncResult({ status: 'partial', succeeded: 20, errorMessage: 'Could not reach Vesk.' });
  expect(answer).toEqual({ tone: 'error', text: '20 changes uploaded. Could not reach Vesk.' });
});

// Without the extra field, both cases would read as fully up to date, since nothing was sent and
// the status is success.
it.each([
  ['still holds changes', { queueDepthAfter: 2 }],
  ['has put off what is new online', { pullRan: false }],
])('does not call a device up to date that %s', (_what, cycle) => {
  expect(describeSyncResult({ status: 'success', succeeded: 0, ...cycle }).tone).toBe('info');
});
