export { StoreMembersScreen as default } from '@/features/sign-in/shared-till/StoreMembersScreen';
