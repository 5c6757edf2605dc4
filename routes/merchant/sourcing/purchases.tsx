export { SourcingPurchasesScreen as default } from '@/features/organisation/sourcing/SourcingPurchasesScreen';
