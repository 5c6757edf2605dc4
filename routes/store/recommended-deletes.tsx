export { RecommendedDeletesScreen as default } from '@/features/team-ops/deletes/RecommendedDeletesScreen';
