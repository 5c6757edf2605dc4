export { OrdersScreen as default } from '@/features/orders/inbox/OrdersScreen';
