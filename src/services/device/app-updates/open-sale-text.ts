/**
 * The sentence that asks for an open sale to be finished.
 */
export const OPEN_SALE_TEXT =
  'An open cart or checkout is in progress. Complete or clear it before installing the update.';
