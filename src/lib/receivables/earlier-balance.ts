/** In place of a sale's id: the part of a payment that goes to what the customer owed before any listed sale. */
export const EARLIER_BALANCE_LINE_ID = '__earlier_balance__';

export const isEarlierBalanceLineId = (id: string | null | undefined): boolean =>
  id?.trim() === EARLIER_BALANCE_LINE_ID;
