/**
 * A sales rep's working day, all of it offline: the day is started (`duty-days`), customers are visited one after the
 * other (`visits`, `activities`), and every figure of it is read here (`visit-reads`, `sale-scope`). Rules and texts are
 * in `lib/field/`. Whether a rep may do something at a shop just now is asked of `useEnsureFieldActionReady`
 * (`components/field/`), and the register's visit is kept by `till-visit`.
 */
export {
  countVisitActivities,
  listVisitActivities,
  loadCountUomsForProducts,
  recordVisitActivity,
} from './activities';
export { CUSTOMER_BRIEF_TABLES, type CustomerBrief, loadStopHubCustomerBrief } from './customer-brief';
export {
  adoptServerDutySessions,
  canUndoDuty,
  checkoutDutySession,
  confirmDutyCheckout,
  dutyRowsFromPushResult,
  findOpenDutySession,
  findUndoableDutySession,
  forceCheckoutDutySession,
  getDutySession,
  inferForgottenDuty,
  inferForgottenDutyForStore,
  listTodayDutySessions,
  OpenDutyExists,
  type StartDutyInput,
  startDutySession,
  undoDutyCheckout,
} from './duty-days';
export { fulfillTicketFromFieldBag } from './fulfill-from-van';
export {
  BEGIN_VISIT_GPS_REQUIRED,
  BEGIN_VISIT_GPS_RETRY,
  type Coords,
  captureCoords,
  captureFieldGps,
  captureFieldGpsWithRetry,
  GPS_REQUIRED_CODE,
  gpsRequiredUserMessage,
  isGpsRequiredError,
  promptGpsRetryAlert,
  requireBeginCoords,
  warmupGps,
  withGpsRetry,
} from './position';
export { assertMayVisit } from './rights';
export {
  attributedSale,
  CLEARED_COLLECTION_PRED,
  LIVE_SALE_PRED,
  OPEN_TICKET_STATUSES,
  readTakings,
  SETTLED_SALE_STATUSES,
  type Taking,
  visitScope,
} from './sale-scope';
export { listCustomerOpenTickets, loadStopHub, type OpenTicket, STOP_HUB_TABLES, type StopHub } from './stop-hub';
export {
  getActiveVisit,
  getVisitCommercialBreakdown,
  getVisitMetrics,
  listActiveStoreVisits,
  listVisits,
} from './visit-reads';
export { refreshVisitStatusFromServer } from './visit-status';
export {
  type BeginVisitInput,
  beginVisit,
  discardBlankVisit,
  endThenBeginVisit,
  endVisit,
  isActiveVisitConflict,
  isNoOpenDuty,
} from './visits';
