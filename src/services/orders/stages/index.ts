export { changeOrderStage, isServerRefusal, patchMarketplaceStatus, type StageChange } from './change-stage';
export { type CodActor, CodDeliveryBlockedError, checkCodDelivery, codRefusalFromServer } from './cod-gate';
export { dispatchOrder, lockDeliveryDay } from './dispatch';
export {
  bulkDeliveredSummary,
  type MarkDeliveredResult,
  markOrderDelivered,
  markOrdersDelivered,
  skippedText,
  tryStageChange,
} from './mark-delivered';
export { readOrderRecords } from './records';
export { type SaleTransitionRequest, type SaleTransitionResult, writeSaleTransition, writeStage } from './write-stage';
