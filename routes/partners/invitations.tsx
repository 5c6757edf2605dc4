export { InvitationsScreen as default } from '@/features/partners/invitations/InvitationsScreen';
