export { OrdersSimpleScreen as default } from '@/features/orders/prototypes/inbox/OrdersSimpleScreen';
