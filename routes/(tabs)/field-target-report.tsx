export { FieldTargetReportScreen as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
