export { CreateProductWizard as default } from '@/features/products/create/CreateProductWizard';
