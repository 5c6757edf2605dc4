export { CategoriesScreen as default } from '@/features/categories/CategoriesScreen';
