export { FieldMerchandisingGalleryScreen as default } from '@/features/reports/field/FieldMerchandisingGalleryScreen';
