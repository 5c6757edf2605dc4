export { FieldMerchandisingReportScreen as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
