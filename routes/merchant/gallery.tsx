export { ProductMediaGalleryScreen as default } from '@/features/organisation/gallery/ProductMediaGalleryScreen';
