export { InvitationsScreen as default } from '@/features/account/invitations/InvitationsScreen';
