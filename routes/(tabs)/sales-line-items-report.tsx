export { ProductSalesScreen as default } from '@/features/sales-history/ProductSalesScreen';
