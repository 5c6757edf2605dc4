export { ConsignmentListScreen as default } from '@/features/stock/warehouse/deliveries/ConsignmentListScreen';
