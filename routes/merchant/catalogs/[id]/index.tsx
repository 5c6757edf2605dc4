export { CatalogScreen as default } from '@/features/catalog/catalogs/CatalogScreen';
