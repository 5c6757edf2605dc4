export { FieldAgentNoSaleReportRoute as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
