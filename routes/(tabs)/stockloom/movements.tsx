export { MovementsScreen as default } from '@/features/stock/movements/MovementsScreen';
