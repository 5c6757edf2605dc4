export { SuppliersScreen as default } from '@/features/stock/suppliers/SuppliersScreen';
