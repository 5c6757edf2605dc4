export { TaxReportScreen as default } from '@/features/reports/sales/TaxReportScreen';
