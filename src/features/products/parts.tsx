export { Body, Hint, layout, Strong } from '@/components/catalog/parts';
