export { CatalogUnitReviewRoute as default } from '@/features/catalog/unit-review/UnitReviewScreen';
