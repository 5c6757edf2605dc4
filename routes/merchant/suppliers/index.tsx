export { MerchantSuppliersScreen as default } from '@/features/organisation/suppliers/SuppliersScreen';
