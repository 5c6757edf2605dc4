export { StoreLayout as default } from '@/features/team-ops/StoreLayout';
