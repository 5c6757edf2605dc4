export { CreateWarehouseRedirect as default } from '@/features/stock/warehouse/redirects';
