export { AgentMapScreen as default } from '@/features/reports/field/AgentMapScreen';
