export { CrmListDivider, CrmListSurface, CrmQueueRow, CrmSurfaceRow } from './CrmList';
export { CrmStatStrip } from './CrmStatStrip';
export { type CrmStatItem, crmCountStatItem, crmMoneyDisplay, crmMoneyStatItem, rowMoney } from './stat-items';
