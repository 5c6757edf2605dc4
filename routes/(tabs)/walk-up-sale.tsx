export { WalkUpSaleScreen as default } from '@/features/walk-up/WalkUpSaleScreen';
