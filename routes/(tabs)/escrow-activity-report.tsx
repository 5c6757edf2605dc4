export { EscrowActivityScreen as default } from '@/features/payouts/activity/EscrowActivityScreen';
