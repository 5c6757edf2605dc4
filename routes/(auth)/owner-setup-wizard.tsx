export { OwnerSetupWizardScreen as default } from '@/features/onboarding/owner-wizard/OwnerSetupWizardScreen';
