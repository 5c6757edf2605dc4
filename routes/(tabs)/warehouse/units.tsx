export { UomConfigScreen as default } from '@/features/products/units/pool/UomConfigScreen';
