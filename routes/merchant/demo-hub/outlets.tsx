export { DemoHubOutletsRedirect as default } from '@/features/organisation/redirects';
