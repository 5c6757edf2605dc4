export { PlaceDetailScreen as default } from '@/features/stock/places/PlaceDetailScreen';
