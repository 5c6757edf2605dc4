export { ServeScreen as default } from '@/features/orders/serve/ServeScreen';
