export { DemoHubLayout as default } from '@/features/organisation/MerchantLayout';
