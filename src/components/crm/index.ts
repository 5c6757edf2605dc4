export { CrmListDivider, CrmListSurface, CrmQueueRow } from './CrmList';
export { CrmStatStrip } from './CrmStatStrip';
export { type CrmStatItem, crmCountStatItem, crmMoneyDisplay, crmMoneyStatItem } from './stat-items';
