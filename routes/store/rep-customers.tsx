export { RepCustomersScreen as default } from '@/features/team-ops/rep-book/RepCustomersScreen';
