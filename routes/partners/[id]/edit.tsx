export { PartnerEditRoute as default } from '@/features/partners/PartnerFormScreen';
