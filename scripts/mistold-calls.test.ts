/*
 * Checks `mistoldCalls` with pages that tell of four served calls fully, too sparsely or too
 * freely, each beside the complaints it should cause.
 */
import { expect, test } from 'vitest';
import { mistoldCalls } from './mistold-calls';

const SERVED = [
  'GET /shops/:shopId',
  'GET /shops/:shopId/vans',
  'PUT /shops/:shopId/vans',
  'DELETE /shops/:shopId/vans/:vanId',
];
/**
 * Tells of all four calls: the lone `GET` goes by the path before it.
 */
const WHOLE = '`GET /shops/{id}` and `GET` and `PUT …/vans { name? }`, `DELETE /{vanId}`.';

test.each([
  [WHOLE, []],
  ['Below `/shops/{id}`, each with `GET` and `PUT`: `/vans`; `DELETE …/vans/{vanId}`', []],
  ['`GET /shops/{id}`, `GET …/vans`, `DELETE /{vanId}`', ['lacks PUT /shops/:shopId/vans']],
  [`${WHOLE} \`POST …/vans\``, ['tells of POST …/vans']],
  [`${WHOLE} \`/boats\``, ['tells of /boats']],
  [`${WHOLE}\n## Boats\n\`GET …/vans\``, ['tells of GET …/vans']],
])('a page that says %s', (page, wrong) => {
  const served = SERVED.map((call) => ({ method: call.split(' ')[0] ?? '', pattern: call.split(' ')[1] ?? '' }));
  const found = mistoldCalls(page, served);
  // The number and order of complaints must match, but their wording only in part.
  expect(found).toEqual(wrong.map((what) => expect.stringContaining(what)));
});
