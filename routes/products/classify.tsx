export { ClassifyProductsRedirect as default } from '@/features/products/ProductRedirects';
