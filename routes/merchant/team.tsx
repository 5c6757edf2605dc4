export { MerchantTeamScreen as default } from '@/features/organisation/team/MerchantTeamScreen';
