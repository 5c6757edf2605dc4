export { CreateWarehouseScreen as default } from '@/features/organisation/warehouses/CreateWarehouseScreen';
