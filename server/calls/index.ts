/*
 * Assembles the server's calls: builds the services that handlers share, hooks the store and
 * sign-in into the router, then lets each group of calls register its routes. One services object
 * goes to every group, so tokens, attempt counts, refusals and connections are common to all of
 * them. The caller brings the store, the clock, the signing key and the way messages are
 * delivered, and gets the services back.
 */
import { personIn } from '../auth/access';
import { AttemptLimit } from '../auth/attempt-limit';
import { OneTimeCodes, type SentMessage } from '../auth/one-time-codes';
import { Tokens } from '../auth/tokens';
import type { Store } from '../data/store';
import { FiscalAuthority } from '../fiscal/authority';
import { Media } from '../http/media';
import type { Router } from '../http/router';
import type { Services } from '../services';
import { Refusals } from '../sync/refusals';
import { authCalls } from './account/auth';
import { identityCalls } from './account/identity';
import { signUpCalls } from './account/sign-up';
import { uploadGrantCalls } from './account/upload-grants';
import { classificationCalls } from './catalog/classification';
import { pictureCalls } from './catalog/pictures';
import { priceBookCalls } from './catalog/price-books';
import { productCalls } from './catalog/products';
import { promotionCalls } from './catalog/promotions';
import { unitCalls } from './catalog/units';
import { customerBookCalls } from './customers/customer-books';
import { customerPageCalls } from './customers/customer-page';
import { departmentTextCalls } from './customers/department-texts';
import { institutionCalls } from './customers/institutions';
import { partnerCalls } from './customers/partners';
import { repCustomerCalls } from './customers/rep-customers';
import { fieldPlanCalls } from './field/field-plan';
import { fieldStockCalls } from './field/field-stock';
import { vanCalls } from './field/vans';
import { visitCalls } from './field/visits';
import { geocoderCalls } from './geocoder';
import { cashUpCalls } from './money/cash-ups';
import { escrowCalls } from './money/escrow';
import { fiscalCalls } from './money/fiscal';
import { paymentIssueCalls } from './money/payment-issues';
import { paymentCalls } from './money/payments';
import { reconciliationCalls } from './money/reconciliation';
import { saleControlCalls } from './money/sale-controls';
import { batchCalls } from './orders/batches';
import { bookingCalls } from './orders/bookings';
import { orderCalls } from './orders/orders';
import { shortSupplyCalls } from './orders/short-supply';
import { organisationCalls } from './organisation';
import { businessCalls } from './outlets/business';
import { outletClosingCalls } from './outlets/outlet-closing';
import { outletPolicyCalls } from './outlets/outlet-policies';
import { outletCalls } from './outlets/outlets';
import { platformCalls } from './platform';
import { ownRelease, releaseCalls } from './releases';
import { reportCatalogCalls } from './report-catalog';
import { serviceCalls } from './service';
import { isolationCalls } from './stock/isolation';
import { stockDocumentCalls } from './stock/stock-documents';
import { stockHistoryCalls } from './stock/stock-history';
import { stockPlaceCalls } from './stock/stock-places';
import { stockReceivedCalls } from './stock/stock-received';
import { stockSnapshotCalls } from './stock/stock-snapshot';
import { warehouseCalls } from './stock/warehouse';
import { bootstrapCalls } from './sync/bootstrap';
import { deviceCalls } from './sync/devices';
import { ledgerParityCalls } from './sync/ledger-parity';
import { MOST_SALES } from './sync/recent-sales';
import { syncCalls } from './sync/sync';
import { invitationCalls } from './team/invitations';
import { messageCalls } from './team/messages';
import { rolePackCalls } from './team/role-packs';
import { staffCalls } from './team/staff';

/**
 * A group's routes exist only if its function stands in this list; importing it is not enough.
 * Registration runs from top to bottom.
 */
const CALLS = [
  releaseCalls,
  serviceCalls,
  authCalls,
  signUpCalls,
  outletCalls,
  outletPolicyCalls,
  outletClosingCalls,
  bootstrapCalls,
  bookingCalls,
  orderCalls,
  batchCalls,
  shortSupplyCalls,
  staffCalls,
  rolePackCalls,
  identityCalls,
  invitationCalls,
  deviceCalls,
  messageCalls,
  fiscalCalls,
  cashUpCalls,
  partnerCalls,
  priceBookCalls,
  customerBookCalls,
  customerPageCalls,
  paymentCalls,
  escrowCalls,
  paymentIssueCalls,
  promotionCalls,
  productCalls,
  classificationCalls,
  unitCalls,
  warehouseCalls,
  stockPlaceCalls,
  stockDocumentCalls,
  pictureCalls,
  organisationCalls,
  businessCalls,
  uploadGrantCalls,
  platformCalls,
  stockHistoryCalls,
  stockReceivedCalls,
  stockSnapshotCalls,
  vanCalls,
  fieldPlanCalls,
  fieldStockCalls,
  visitCalls,
  isolationCalls,
  institutionCalls,
  departmentTextCalls,
  geocoderCalls,
  repCustomerCalls,
  reportCatalogCalls,
  saleControlCalls,
  ledgerParityCalls,
  reconciliationCalls,
  syncCalls,
];

/**
 * What the surroundings of the server decide. The two optional fields have defaults in openCalls.
 */
export interface CallOptions {
  /**
   * Goes to Tokens and is not put on the services, so handlers do not get it from there.
   */
  signingKey: Buffer;
  /**
   * How long an access token lasts, in seconds; 3600, one hour, if left out.
   */
  accessTokenSeconds?: number;
  /**
   * A function rather than an instant, so that each use asks for the time anew and a caller can
   * supply a clock of its own.
   */
  now: () => Date;
  /**
   * Pass one to share or prepare it; otherwise each openCalls makes its own.
   */
  media?: Media;
  /**
   * Receives one-time codes and is also on the services, so other calls can send through the same
   * way out.
   */
  deliver: (message: SentMessage) => void;
}

/** Puts every call on the routes, with what they work with around the store. */
export function openCalls(routes: Router, store: Store, options: CallOptions): Services {
  // Defaults apply to undefined only: an accessTokenSeconds of 0 is passed on as 0.
  const { signingKey, accessTokenSeconds = 3600, now, deliver, media = new Media() } = options;
  // Made before the services because two places need the same instance: the one-time codes and the
  // handlers. Two instances would each keep a count of their own.
  const attempts = new AttemptLimit(now);
  // Attempt limits, tokens and codes run on the same clock as the handlers, so a changed clock
  // moves them together. The map of connections starts empty and belongs to this one set of
  // services.
  const services: Services = {
    store,
    now,
    tokens: new Tokens(signingKey, now, accessTokenSeconds),
    attempts,
    codes: new OneTimeCodes(now, attempts, deliver),
    deliver,
    media,
    refusals: new Refusals(),
    connected: new Map(),
    fiscal: new FiscalAuthority(store),
    release: ownRelease(),
    limits: { salesInSnapshot: MOST_SALES },
  };
  // Handlers run inside the store's answering, so whatever the store does around an answer holds
  // for every route without each handler asking for it.
  routes.around = (handle) => store.answering(handle);
  // The router knows only the request; this closure adds the services that are needed to tell who
  // sent it.
  routes.personIn = (request) => personIn(services, request);
  // Runs last, when the services are complete, because a group may take fields out of them at
  // once, as visitCalls does with store and now.
  for (const register of CALLS) register(routes, services);
  // The same object the handlers hold, not a copy: what the caller changes in it, they see.
  return services;
}
