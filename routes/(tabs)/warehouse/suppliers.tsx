export { SupplierListScreen as default } from '@/features/stock/warehouse/SupplierListScreen';
