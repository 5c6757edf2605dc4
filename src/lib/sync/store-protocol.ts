/** The newest way of shaping an outlet's data that this app understands. */
export const CURRENT_MAX_STORE_PROTOCOL_VERSION = 2;
export const STORE_PROTOCOL_HEADER = 'X-Max-Store-Protocol-Version';
const STOCK_AUTHORITY_CAPABILITY_HEADER = 'X-Stock-Authority-Capability';
/** Also sent as `stock_authority_capability` in the body of a pull. */
export const STOCK_AUTHORITY_CAPABILITY = 'balances_v1';

/** For requests whose answer depends on what the device can store. */
export function buildStoreProtocolHeaders(extra: Readonly<Record<string, string>> = {}): Record<string, string> {
  return {
    ...extra,
    [STORE_PROTOCOL_HEADER]: String(CURRENT_MAX_STORE_PROTOCOL_VERSION),
    [STOCK_AUTHORITY_CAPABILITY_HEADER]: STOCK_AUTHORITY_CAPABILITY,
  };
}
