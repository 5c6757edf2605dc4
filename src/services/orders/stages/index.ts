export { atRunningVisit } from './at-visit';
export { changeOrderStage, isServerRefusal, patchMarketplaceStatus } from './change-stage';
export { CodDeliveryBlockedError, checkCodDelivery, codRefusalFromServer } from './cod-gate';
export { dispatchOrder, lockDeliveryDay } from './dispatch';
export { bulkDeliveredSummary, markOrderDelivered, markOrdersDelivered, skippedText } from './mark-delivered';
export { readOrderRecords } from './records';
export { type SaleTransitionRequest, type SaleTransitionResult, writeSaleTransition, writeStage } from './write-stage';
