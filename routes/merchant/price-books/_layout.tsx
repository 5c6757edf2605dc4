export { PriceBooksLayout as default } from '@/features/organisation/MerchantLayout';
