/** The kinds of movement that the stock ledger knows. */
export const LEDGER_ADJUSTMENT_TYPES: readonly string[] = [
  'received',
  'restock',
  'manual',
  'correction',
  'recount',
  'damage',
  'loss',
  'sale',
  'return',
  'void',
  'transfer',
  'consignment',
];
