export { ClassifyProductsScreen as default } from '@/features/products/classify/ClassifyProductsScreen';
