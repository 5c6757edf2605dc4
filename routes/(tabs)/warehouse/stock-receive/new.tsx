export { CreateConsignmentScreen as default } from '@/features/stock/warehouse/deliveries/CreateConsignmentScreen';
