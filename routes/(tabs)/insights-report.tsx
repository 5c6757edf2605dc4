export { InsightsScreen as default } from '@/features/reports/sales/InsightsScreen';
