export { LowStockScreen as default } from '@/features/stock/low-stock/LowStockScreen';
