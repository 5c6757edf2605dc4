export { LowStockReportScreen as default } from '@/features/reports/stock/StockOnHandScreen';
