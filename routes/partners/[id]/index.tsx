export { PartnerDetailScreen as default } from '@/features/partners/detail/PartnerDetailScreen';
