export { CatalogueScreen as default } from '@/features/stock/warehouse/CatalogueScreen';
