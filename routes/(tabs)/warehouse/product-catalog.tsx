export { ProductCatalogScreen as default } from '@/features/stock/warehouse/ProductCatalogScreen';
