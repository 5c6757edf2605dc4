export { CreateSupplierRedirect as default } from '@/features/stock/warehouse/redirects';
