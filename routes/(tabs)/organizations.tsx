export { OrganizationsRedirect as default } from '@/features/organisation/redirects';
