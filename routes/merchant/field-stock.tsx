export { MerchantFieldStockRedirect as default } from '@/features/organisation/redirects';
