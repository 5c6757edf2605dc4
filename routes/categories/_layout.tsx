export { CategoriesLayout as default } from '@/features/categories/CategoriesLayout';
