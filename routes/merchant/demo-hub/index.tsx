export { DemoHubIndex as default } from '@/features/organisation/redirects';
