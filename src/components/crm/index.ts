export { CrmListDivider, CrmListSurface, CrmQueueRow, type CrmQueueRowProps } from './CrmList';
export { CrmStatStrip, type CrmStatStripProps } from './CrmStatStrip';
export {
  type CrmMoneyDisplay,
  type CrmStatItem,
  crmCountStatItem,
  crmMoneyDisplay,
  crmMoneyStatItem,
} from './stat-items';
