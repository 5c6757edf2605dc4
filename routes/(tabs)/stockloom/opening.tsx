export { OpeningStockScreen as default } from '@/features/stock/opening/OpeningStockScreen';
