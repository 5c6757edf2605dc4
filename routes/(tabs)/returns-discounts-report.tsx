export { ReturnsDiscountsScreen as default } from '@/features/reports/sales/ReturnsDiscountsScreen';
