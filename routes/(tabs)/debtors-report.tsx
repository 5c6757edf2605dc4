export { CollectionsDueScreen as default } from '@/features/debtors/CollectionsDueScreen';
