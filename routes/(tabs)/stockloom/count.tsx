export { PhysicalCountScreen as default } from '@/features/stock/count/PhysicalCountScreen';
