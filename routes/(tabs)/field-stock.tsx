export { FieldStockScreen as default } from '@/features/vans/FieldStockScreen';
