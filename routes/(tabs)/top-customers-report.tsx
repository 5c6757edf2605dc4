export { TopCustomersScreen as default } from '@/features/reports/sales/TopCustomersScreen';
