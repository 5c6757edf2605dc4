export { CreateOutletRedirect as default } from '@/features/onboarding/store/AnotherStore';
