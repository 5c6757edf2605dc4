export { StockScreen as default } from '@/features/stock/list/StockScreen';
