export { VanCountsScreen as default } from '@/features/vans/counts/VanCountsScreen';
