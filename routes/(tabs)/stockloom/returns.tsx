export { ReturnsScreen as default } from '@/features/stock/returns/ReturnsScreen';
