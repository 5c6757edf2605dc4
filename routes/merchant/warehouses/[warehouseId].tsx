export { WarehouseProductsScreen as default } from '@/features/organisation/warehouses/WarehouseProductsScreen';
