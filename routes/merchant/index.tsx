export { MerchantHomeScreen as default } from '@/features/organisation/home/MerchantHomeScreen';
