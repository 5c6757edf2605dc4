export { CategorySalesScreen as default } from '@/features/reports/sales/CategorySalesScreen';
