export { MerchantWarehousesScreen as default } from '@/features/organisation/warehouses/WarehousesScreen';
