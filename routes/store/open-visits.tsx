export { OpenVisitsScreen as default } from '@/features/team-ops/roster/OpenVisitsScreen';
