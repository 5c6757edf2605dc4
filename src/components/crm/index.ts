export { CrmListDivider, CrmListSurface, CrmQueueRow } from './CrmList';
export { CrmStatStrip } from './CrmStatStrip';
export { type CrmStatItem, crmCountStatItem, crmMoneyDisplay, crmMoneyStatItem, rowMoney } from './stat-items';
