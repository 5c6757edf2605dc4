export { InventoryIsolationScreen as default } from '@/features/stock/isolation/InventoryIsolationScreen';
