export { SalesByHourScreen as default } from '@/features/reports/sales/SalesByHourScreen';
