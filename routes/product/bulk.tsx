export { BulkProductRedirect as default } from '@/features/products/ProductRedirects';
