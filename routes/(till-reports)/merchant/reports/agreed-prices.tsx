export { AgreedPricesReportScreen as default } from '@/features/reports/control/AgreedPricesReportScreen';
