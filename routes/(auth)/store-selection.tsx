export { ChooseOutletScreen as default } from '@/features/workspace/ChooseOutletScreen';
