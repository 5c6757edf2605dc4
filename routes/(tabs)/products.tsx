export { StoreProductsScreen as default } from '@/features/products/list/StoreProductsScreen';
