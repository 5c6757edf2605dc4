export { PartnerCreateRoute as default } from '@/features/partners/PartnerFormScreen';
