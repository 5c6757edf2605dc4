export { RolesTabRedirect as default } from '@/features/organisation/redirects';
