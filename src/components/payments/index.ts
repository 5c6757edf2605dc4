export { ChequeFields, newChequeEntry } from './ChequeFields';
export { DirectReceivePrompt } from './DirectReceivePrompt';
export { GoodsToCome } from './GoodsToCome';
export { PaymentSheetLayout } from './PaymentSheetLayout';
export { StepActions } from './StepActions';
export { useChequeBanks } from './use-cheque-banks';
export { useCompactPaymentScreen } from './use-compact-payment-screen';
