export { ProductGalleryRedirect as default } from '@/features/products/ProductRedirects';
