export { UsersScreen as default } from '@/features/staff/UsersScreen';
