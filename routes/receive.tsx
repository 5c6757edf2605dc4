export { ReceiveAliasScreen as default } from '@/features/stock/redirects';
