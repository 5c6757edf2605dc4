export { OrderHistoryScreen as default } from '@/features/sales-history/OrderHistoryScreen';
