export { FieldVisitCollectionsReportScreen as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
