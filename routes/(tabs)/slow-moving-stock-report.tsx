export { SlowStockScreen as default } from '@/features/reports/stock/SlowStockScreen';
