export { WarehouseBatchScreen as default } from '@/features/orders/batches/WarehouseBatchScreen';
