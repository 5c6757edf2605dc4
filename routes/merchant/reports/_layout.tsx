export { MerchantReportsLayout as default } from '@/features/organisation/MerchantLayout';
