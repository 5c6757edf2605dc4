/** Why a return is refused, by the server or by the till itself. */
export const RETURN_CODES = {
  ELIGIBLE: 'eligible',
  SALE_NOT_FOUND: 'SALE_NOT_FOUND',
  SALE_VOIDED: 'SALE_VOIDED',
  SALE_INELIGIBLE_FULFILLMENT: 'SALE_INELIGIBLE_FULFILLMENT',
  SALE_FULLY_REFUNDED: 'SALE_FULLY_REFUNDED',
  NO_ITEMS: 'NO_ITEMS',
  OVER_RETURN: 'OVER_RETURN',
  MISSING_ORIGINAL_LINE: 'MISSING_ORIGINAL_LINE',
  INVALID_AMOUNT: 'INVALID_AMOUNT',
  INELIGIBLE_SALE: 'INELIGIBLE_SALE',
  PERMISSION_DENIED: 'PERMISSION_DENIED',
  PROVIDER_REFUND_FAILED: 'PROVIDER_REFUND_FAILED',
  PROVIDER_REFUND_UNSUPPORTED: 'PROVIDER_REFUND_UNSUPPORTED',
  INSUFFICIENT_FLOOR_STOCK: 'INSUFFICIENT_FLOOR_STOCK',
} as const;

export type ReturnCode = (typeof RETURN_CODES)[keyof typeof RETURN_CODES];

/** A payment provider may do better the next time. */
const MAY_PASS_LATER: readonly ReturnCode[] = [
  RETURN_CODES.ELIGIBLE,
  RETURN_CODES.PROVIDER_REFUND_FAILED,
  RETURN_CODES.PROVIDER_REFUND_UNSUPPORTED,
];

/** Refusals that no retry can change. */
export const TERMINAL_RETURN_REJECTION_CODES: ReadonlySet<string> = new Set(
  Object.values(RETURN_CODES).filter((code) => !MAY_PASS_LATER.includes(code)),
);

export const isTerminalReturnRejection = (code: unknown): boolean =>
  TERMINAL_RETURN_REJECTION_CODES.has(String(code ?? ''));
