export { CustomerDetailRoute as default } from '@/features/customers/page/CustomerDetailRoute';
