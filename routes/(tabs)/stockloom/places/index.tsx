export { StockloomPlacesIndex as default } from '@/features/stock/redirects';
