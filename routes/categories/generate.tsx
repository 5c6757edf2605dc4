export { GenerateCategoriesScreen as default } from '@/features/categories/GenerateCategoriesScreen';
