export { FieldAgentRunReportRoute as default } from '@/features/reports/merchant/OutletWorkforceReportScreen';
