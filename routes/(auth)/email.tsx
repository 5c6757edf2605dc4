export { DeprecatedEmailScreen as default } from '@/features/onboarding/EarlierAddresses';
