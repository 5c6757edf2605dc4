export { CountryScreen as default } from '@/features/onboarding/account/CountryScreen';
