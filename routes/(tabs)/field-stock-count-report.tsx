export { FieldStockCountReportScreen as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
