export { PriceBookGridScreen as default } from '@/features/catalog/prices/PriceBookGridScreen';
