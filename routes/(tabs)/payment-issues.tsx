export { PaymentIssuesScreen as default } from '@/features/payouts/issues/PaymentIssuesScreen';
