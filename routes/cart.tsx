export { CartScreen as default } from '@/features/register/cart/CartScreen';
