export { StoreTeamEntry as default } from '@/features/staff/StoreTeamEntry';
