export {
  type CodCollectQuote,
  codCollectCapCentsBySale,
  codDeliveryRemainingCents,
  codDeliveryRemainingCentsBySale,
  loadCodCollectQuote,
} from './cod-amounts';
export { confirmPosCodPaymentLocally } from './collect-cod';
export { applyServerCashSettlementLocally, mirrorMarketplaceCodCollectionLocally } from './server-settled';
export {
  getOutstandingSalePaymentCents,
  loadSaleToSettle,
  type SaleToSettle,
  type SettlementResult,
  settleOutstandingSalePayment,
} from './settle-outstanding';
export { reconcileCodShortSupplyCredit } from './short-supply';
