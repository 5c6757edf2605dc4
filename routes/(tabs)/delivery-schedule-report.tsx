export { DeliveryScheduleScreen as default } from '@/features/sales-history/DeliveryScheduleScreen';
