export { InventoryAdjustScreen as default } from '@/features/stock/adjust/InventoryAdjustScreen';
