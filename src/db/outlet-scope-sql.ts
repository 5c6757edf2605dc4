// Conditions that keep money inside one outlet when ledger rows, shares and sales are joined. A row whose sale isn't on
// this device counts where it says it is.

export const saleStoreSql = (saleId: string): string =>
  `COALESCE((SELECT scope_sale.store_id FROM sales scope_sale WHERE scope_sale.id = ${saleId}),
    (SELECT scope_till.store_id FROM transactions scope_till WHERE scope_till.id = ${saleId}))`;

const atOutletOfSale = (row: string, saleColumn: string) =>
  `${row}.store_id = COALESCE(${saleStoreSql(`${row}.${saleColumn}`)}, ${row}.store_id)`;

export const balanceAllocationInStoreSql = (share = 'pba'): string =>
  `NOT EXISTS (SELECT 1 FROM credit_transactions scope_payment
    WHERE scope_payment.id = ${share}.credit_transaction_id AND scope_payment.store_id IS NOT ${share}.store_id)`;

export const allocationInStoreSql = (share = 'pa'): string =>
  `(${atOutletOfSale(share, 'sale_id')} AND ${balanceAllocationInStoreSql(share)})`;

export const useCreditInStoreSql = (share = 'uca'): string => atOutletOfSale(share, 'sale_id');

export const ledgerRowInOrderStoreSql = (entry = 'ct'): string => atOutletOfSale(entry, 'transaction_id');
