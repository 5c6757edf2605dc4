export { ReportHubScreen as default } from '@/features/reports/hub/ReportHubScreen';
