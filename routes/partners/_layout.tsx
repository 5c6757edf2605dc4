export { PartnersLayout as default } from '@/features/partners/frame/PartnersLayout';
