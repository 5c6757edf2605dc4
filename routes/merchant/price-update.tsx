export { PriceUpdateScreen as default } from '@/features/catalog/prices/PriceUpdateScreen';
