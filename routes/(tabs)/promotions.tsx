export { PromotionsScreen as default } from '@/features/promotions/PromotionsScreen';
