export { PackingDetailRoute as default } from '@/features/orders/packing/PackingDetailRoute';
