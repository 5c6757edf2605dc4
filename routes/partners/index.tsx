export { PartnersListScreen as default } from '@/features/partners/PartnersListScreen';
