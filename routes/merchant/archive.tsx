export { MerchantArchiveScreen as default } from '@/features/organisation/archive/MerchantArchiveScreen';
