export { PriceBooksIndex as default } from '@/features/organisation/redirects';
