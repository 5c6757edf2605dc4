export { WarehouseHomeScreen as default } from '@/features/stock/warehouse/WarehouseHomeScreen';
