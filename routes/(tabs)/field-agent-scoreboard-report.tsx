export { FieldAgentScoreboardReportRoute as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
