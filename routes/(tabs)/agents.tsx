export { AgentsHomeScreen as default } from '@/features/home/field/AgentsHomeScreen';
