export { PackingListScreen as default } from '@/features/orders/packing/PackingListScreen';
