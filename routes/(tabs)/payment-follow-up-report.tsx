export { PaymentFollowUpScreen as default } from '@/features/sales-history/PaymentFollowUpScreen';
