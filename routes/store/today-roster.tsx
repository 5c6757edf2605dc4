export { TodayRosterScreen as default } from '@/features/team-ops/roster/TodayRosterScreen';
