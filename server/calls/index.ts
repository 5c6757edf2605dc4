import { strangerIn } from '../auth/access';
import { AttemptLimit } from '../auth/attempt-limit';
import { OneTimeCodes, type SentMessage } from '../auth/one-time-codes';
import { Tokens } from '../auth/tokens';
import type { Store } from '../data/store';
import { FiscalAuthority } from '../fiscal/authority';
import { Media } from '../http/media';
import type { Router } from '../http/router';
import type { Services } from '../services';
import { Refusals } from '../sync/refusals';
import { authCalls } from './auth';
import { batchCalls } from './batches';
import { bookingCalls } from './bookings';
import { bootstrapCalls } from './bootstrap';
import { businessCalls } from './business';
import { cashUpCalls } from './cash-ups';
import { classificationCalls } from './classification';
import { customerBookCalls } from './customer-books';
import { customerPageCalls } from './customer-page';
import { departmentTextCalls } from './department-texts';
import { deviceCalls } from './devices';
import { escrowCalls } from './escrow';
import { fieldPlanCalls } from './field-plan';
import { fieldStockCalls } from './field-stock';
import { fiscalCalls } from './fiscal';
import { geocoderCalls } from './geocoder';
import { identityCalls } from './identity';
import { institutionCalls } from './institutions';
import { invitationCalls } from './invitations';
import { isolationCalls } from './isolation';
import { ledgerParityCalls } from './ledger-parity';
import { messageCalls } from './messages';
import { orderCalls } from './orders';
import { organisationCalls } from './organisation';
import { outletClosingCalls } from './outlet-closing';
import { outletPolicyCalls } from './outlet-policies';
import { outletCalls } from './outlets';
import { partnerCalls } from './partners';
import { paymentIssueCalls } from './payment-issues';
import { paymentCalls } from './payments';
import { pictureCalls } from './pictures';
import { platformCalls } from './platform';
import { priceBookCalls } from './price-books';
import { productCalls } from './products';
import { promotionCalls } from './promotions';
import { reconciliationCalls } from './reconciliation';
import { ownRelease, releaseCalls } from './releases';
import { repCustomerCalls } from './rep-customers';
import { reportCatalogCalls } from './report-catalog';
import { rolePackCalls } from './role-packs';
import { saleControlCalls } from './sale-controls';
import { serviceCalls } from './service';
import { shortSupplyCalls } from './short-supply';
import { signUpCalls } from './sign-up';
import { staffCalls } from './staff';
import { stockDocumentCalls } from './stock-documents';
import { stockHistoryCalls } from './stock-history';
import { stockPlaceCalls } from './stock-places';
import { stockReceivedCalls } from './stock-received';
import { stockSnapshotCalls } from './stock-snapshot';
import { syncCalls } from './sync';
import { unitCalls } from './units';
import { uploadGrantCalls } from './upload-grants';
import { vanCalls } from './vans';
import { visitCalls } from './visits';
import { warehouseCalls } from './warehouse';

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

export interface CallOptions {
  signingKey: Buffer;
  accessTokenSeconds?: number;
  now: () => Date;
  media?: Media;
  deliver: (message: SentMessage) => void;
}

/** Puts every call on the routes, with what they work with around the store. */
export function openCalls(routes: Router, store: Store, options: CallOptions): Services {
  const { signingKey, accessTokenSeconds = 3600, now, deliver, media = new Media() } = options;
  const attempts = new AttemptLimit(now);
  const services: Services = {
    store,
    now,
    tokens: new Tokens(signingKey, now, accessTokenSeconds),
    attempts,
    codes: new OneTimeCodes(now, attempts, deliver),
    deliver,
    media,
    refusals: new Refusals(),
    fiscal: new FiscalAuthority(store),
    release: ownRelease(),
  };
  routes.around = (handle) => store.answering(handle);
  routes.strangerIn = (request) => strangerIn(services, request);
  for (const register of CALLS) register(routes, services);
  return services;
}
