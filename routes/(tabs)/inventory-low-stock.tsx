export { InventoryLowStockScreen as default } from '@/features/stock/low-stock/InventoryLowStockScreen';
