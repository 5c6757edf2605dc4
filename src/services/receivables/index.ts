export { computeChequeClearAllocation } from './cheques/clearance';
export { cancelReceivedCheque, deleteCancelledCheque, updateChequeDetails } from './cheques/corrections';
export { findLocalChequeByIdentity } from './cheques/identity';
export { type ChequeAction, type ChequeGuard, updateChequeStatus } from './cheques/status';
export { customersNeedingDueCover, listCustomerDebtLines, listUnpaidCustomerOrders } from './debt-lines';
export {
  getCreditHistory,
  getCreditTransactionById,
  type LedgerRowOptions,
  type LedgerRowType,
  type PaymentType,
  queueCustomerBalance,
  recordCreditTransaction,
} from './ledger';
export * from './payments';
export * from './purchases';
export { refreshSalePaidStateForAllocations } from './sale-paid-state';
export * from './shares/read';
export { listUseCreditHistoryGroups } from './shares/store-credit';
export * from './shares/write';
export * from './unsplit-payments';
