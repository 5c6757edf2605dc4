export { MerchantReportRoute as default } from '@/features/reports/merchant/MerchantReportRoute';
