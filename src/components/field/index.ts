export { backToStop, type SellingAction, sellAtStop } from './at-stop';
export { beginVisitHere, startDayHere } from './begin';
export { EndVisit } from './EndVisit';
export { type EndVisitAnswer, EndVisitModal, type EndVisitModalProps } from './EndVisitModal';
export { ensureFieldActionReady, type FieldActionRequest, useEnsureFieldActionReady } from './ensure-ready';
export { unlessVisitingAnother } from './unless-visiting-another';
export { type VisitRequest, visitCustomer } from './visit-customer';
