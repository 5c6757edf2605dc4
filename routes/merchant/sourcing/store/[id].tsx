export { SourcingStoreScreen as default } from '@/features/organisation/sourcing/SourcingStoreScreen';
