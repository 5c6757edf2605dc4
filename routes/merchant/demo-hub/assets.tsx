export { DemoHubAssetsRedirect as default } from '@/features/organisation/redirects';
