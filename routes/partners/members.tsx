export { MembersScreen as default } from '@/features/partners/members/MembersScreen';
