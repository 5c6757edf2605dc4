export { ChequeFields, newChequeEntry } from './ChequeFields';
export { DirectReceivePrompt } from './DirectReceivePrompt';
export { PaymentSheetLayout } from './PaymentSheetLayout';
export { StepActions } from './StepActions';
export { UnfinishedOrders, useDueNotes } from './UnfinishedOrders';
export { useChequeBanks } from './use-cheque-banks';
export { useCompactPaymentScreen } from './use-compact-payment-screen';
