export { PriceBookRedirect as default } from '@/features/organisation/redirects';
