export { MerchantBulkUploadRoute as default } from '@/features/intake/MerchantBulkUploadRoute';
