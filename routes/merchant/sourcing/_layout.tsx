export { SourcingLayout as default } from '@/features/organisation/sourcing/SourcingLayout';
