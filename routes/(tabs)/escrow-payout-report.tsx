export { EscrowPayoutOverviewScreen as default } from '@/features/payouts/overview/EscrowPayoutOverviewScreen';
