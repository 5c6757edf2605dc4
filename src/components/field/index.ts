export { beginVisitHere, startDayHere } from './begin';
export { EndVisit } from './EndVisit';
export { type EndVisitAnswer, EndVisitModal, type EndVisitModalProps } from './EndVisitModal';
export { ensureFieldActionReady, type FieldActionRequest, useEnsureFieldActionReady } from './ensure-ready';
