export { ProductDetailRoute as default } from '@/features/products/detail/ProductDetailScreen';
