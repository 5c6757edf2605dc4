export { StockSnapshotScreen as default } from '@/features/reports/stock/StockSnapshotScreen';
