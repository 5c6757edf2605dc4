export { BusinessProfileScreen as default } from '@/features/account/business/BusinessProfileScreen';
