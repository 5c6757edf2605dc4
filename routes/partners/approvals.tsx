export { ApprovalsScreen as default } from '@/features/partners/invitations/ApprovalsScreen';
