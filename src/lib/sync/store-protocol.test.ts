import { expect, it } from 'vitest';
import { buildStoreProtocolHeaders } from './store-protocol';

it('keeps the other headers of a request, and its own word on what it understands', () => {
  expect(buildStoreProtocolHeaders({ Accept: 'text/csv', 'X-Max-Store-Protocol-Version': '1' })).toEqual({
    Accept: 'text/csv',
    'X-Max-Store-Protocol-Version': '2',
    'X-Stock-Authority-Capability': 'balances_v1',
  });
});
