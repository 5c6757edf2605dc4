export { PartnerBenefitsIndexScreen as default } from '@/features/partners/benefits/PartnerBenefitsIndexScreen';
