export { UnauthenticatedLandingRedirect as default } from '@/features/shell/landing/UnauthenticatedLandingRedirect';
