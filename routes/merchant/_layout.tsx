export { MerchantLayout as default } from '@/features/organisation/MerchantLayout';
