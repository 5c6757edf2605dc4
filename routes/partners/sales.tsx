export { PartnerSalesScreen as default } from '@/features/partners/reports/PartnerActivityReportScreen';
