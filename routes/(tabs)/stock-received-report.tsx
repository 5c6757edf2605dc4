export { StockReceivedScreen as default } from '@/features/reports/stock/StockReceivedScreen';
