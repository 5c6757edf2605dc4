export { AddOutletScreen as default } from '@/features/organisation/new-outlet/AddOutletScreen';
