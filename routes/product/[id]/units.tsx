export { ProductUnitsRoute as default } from '@/features/products/units/ProductUnitsRoute';
