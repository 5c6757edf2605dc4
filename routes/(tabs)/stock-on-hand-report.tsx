export { StockOnHandScreen as default } from '@/features/reports/stock/StockOnHandScreen';
