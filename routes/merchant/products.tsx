export { MerchantProductsScreen as default } from '@/features/catalog/products/MerchantProductsScreen';
