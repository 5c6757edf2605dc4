export { MerchantLowStockRedirect as default } from '@/features/organisation/redirects';
