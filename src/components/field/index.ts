export { backToStop, sellAtStop } from './at-stop';
export { startDayHere } from './begin';
export { EndVisit } from './EndVisit';
export { EndVisitModal } from './EndVisitModal';
export { ensureFieldActionReady, useEnsureFieldActionReady } from './ensure-ready';
export { unlessVisitingAnother } from './unless-visiting-another';
export { visitCustomer } from './visit-customer';
