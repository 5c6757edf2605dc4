export { MerchantHubLayout as default } from '@/features/organisation/MerchantLayout';
