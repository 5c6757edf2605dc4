export { InventoryValuationScreen as default } from '@/features/reports/stock/InventoryValuationScreen';
