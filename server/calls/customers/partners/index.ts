/*
 * Registers the partner routes by handing the same router and services to six functions in turn.
 * It keeps no state and handles no call itself, so another group of partner routes must be added
 * to this list.
 */
import type { Router } from '../../../http/router';
import type { Services } from '../../../services';
import { partnerBenefitCalls } from './benefits';
import { partnerInviteCalls } from './invites';
import { partnerJoinCalls } from './join';
import { partnerMemberCalls } from './members';
import { partnerRecordCalls } from './records';
import { partnerReportCalls } from './reports';

/** Groups whose members buy at prices of their own, below `/stores/{id}/partners`. */
export function partnerCalls(routes: Router, services: Services): void {
  partnerRecordCalls(routes, services);
  partnerMemberCalls(routes, services);
  partnerBenefitCalls(routes, services);
  partnerInviteCalls(routes, services);
  partnerJoinCalls(routes, services);
  partnerReportCalls(routes, services);
}
