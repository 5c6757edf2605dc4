export { InstitutionsScreen as default } from '@/features/organisation/institutions/InstitutionsScreen';
