export { PartnerOrdersScreen as default } from '@/features/partners/reports/PartnerActivityReportScreen';
