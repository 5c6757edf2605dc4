export { PartnerBenefitCardRedirect as default } from '@/features/partners/redirects';
