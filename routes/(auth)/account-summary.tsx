export { AccountSummaryScreen as default } from '@/features/onboarding/download/AccountSummaryScreen';
