export { SalesByCashierScreen as default } from '@/features/reports/sales/SalesByCashierScreen';
