export { CatalogListingsScreen as default } from '@/features/catalog/listings/CatalogListingsScreen';
