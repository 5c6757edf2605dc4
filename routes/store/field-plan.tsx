export { FieldPlanScreen as default } from '@/features/team-ops/plan/FieldPlanScreen';
