export { MerchantHubIndex as default } from '@/features/organisation/redirects';
