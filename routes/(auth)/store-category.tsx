export { StoreCategoryScreen as default } from '@/features/onboarding/category/StoreCategoryScreen';
