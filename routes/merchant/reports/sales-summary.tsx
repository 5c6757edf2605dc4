export { MerchantSalesSummaryRedirect as default } from '@/features/organisation/redirects';
