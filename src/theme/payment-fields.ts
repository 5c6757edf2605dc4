/** The coloured fields of a mobile-money prompt, read from across the counter. The same in light and dark. */
export const PAYMENT_FIELD = {
  waiting: '#1235B3',
  paid: '#15803D',
  failed: '#DC2626',
  review: '#B45309',
  ink: '#FFFFFF',
  ring: 'rgba(255, 255, 255, 0.2)',
} as const;
