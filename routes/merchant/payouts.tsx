export { MerchantPayoutsScreen as default } from '@/features/organisation/payouts/MerchantPayoutsScreen';
