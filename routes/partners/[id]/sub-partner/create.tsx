export { SubPartnerCreateRoute as default } from '@/features/partners/PartnerFormScreen';
