export { InventoryScreen as default } from '@/features/stock/inventory/InventoryScreen';
