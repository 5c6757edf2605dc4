export { TeamActivityRoute as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
