export { CatalogsScreen as default } from '@/features/catalog/catalogs/CatalogsScreen';
