/*
 * Checks that a 404 counts as a missing route only when it carries no payload and its message
 * points to the endpoint.
 */
import { expect, it } from 'vitest';
import { isMissingApiRouteError } from './api-route';

/**
 * The defaults alone make a missing route; a row's facts are assigned last and so replace them.
 */
const error = (facts: object) => Object.assign(new Error('Non-JSON response (404)'), { statusCode: 404 }, facts);

it.each([
  ['a page in place of JSON', error({}), true],
  ['a message that doubts the endpoint', error({ message: 'Check that the Endpoint exists' }), true],
  ['a record that wasn’t found', error({ payload: { message: 'Not found' } }), false],
  ['any other message', error({ message: 'Not found' }), false],
  ['another status', error({ statusCode: 500 }), false],
  ['nothing', null, false],
])('a missing route, by %s: %s', (_name, value, expected) => expect(isMissingApiRouteError(value)).toBe(expected));
