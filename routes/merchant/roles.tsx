export { RolesScreen as default } from '@/features/organisation/roles/RolesScreen';
