export { MerchantAddProductRedirect as default } from '@/features/organisation/redirects';
