export { PartnerBenefitCardsRedirect as default } from '@/features/partners/redirects';
