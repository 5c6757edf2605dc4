export { DOUBLE_PAYMENT_FLAGGED_MESSAGE, resolveVerifyOutcome } from '@/lib/payments/verify-outcome';
export { processCardPayment, processMobileMoneyPayment, settleSaleWithCash, verifyPayment } from './charges';
export {
  cancelDirectReceive,
  type DirectReceiveSale,
  initiateDirectReceive,
  verifyMomoRegistration,
} from './direct-receive';
export * from './escrow';
export { clearCache, getPaymentMethods, getPaystackConfig, type PaymentProviderConfig } from './methods';
