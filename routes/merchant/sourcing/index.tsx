export { SourcingBrowseScreen as default } from '@/features/organisation/sourcing/SourcingBrowseScreen';
