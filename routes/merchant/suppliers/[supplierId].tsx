export { CreateSupplierScreen as default } from '@/features/organisation/suppliers/SupplierFormScreen';
