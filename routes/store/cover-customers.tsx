export { CoverCustomersScreen as default } from '@/features/team-ops/assignment/CoverCustomersScreen';
