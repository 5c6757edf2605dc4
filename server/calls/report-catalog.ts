/*
 * Lists the till hub's reports for one outlet, split by whether the caller's role may open them.
 * Locked reports are returned as well, under exclusions, so a client can show them with the
 * reason.
 */
import { TILL_HUB_DEFINITIONS } from '../../src/lib/reports/definitions';
import { atNamedOutlet } from '../auth/access';
import { may } from '../auth/roles';
import type { Router } from '../http/router';
import type { Services } from '../services';

const LOCK = { code: 'permission', message: 'You need a manager permission to open this report.', lock: true };

export function reportCatalogCalls(routes: Router, services: Services): void {
  routes.get('/reports/catalog', (call) => {
    const { outlet, member } = atNamedOutlet(services, call);
    const reports = TILL_HUB_DEFINITIONS.map(({ id, title, domain, pack, permission, isOfflineCore: offline_core }) => {
      const enabled = may(member, permission);
      // The reason names the very permission that is lacking.
      const reasons = enabled ? [] : [{ ...LOCK, permission }];
      return {
        id,
        title,
        domain,
        pack,
        permission,
        offline_core,
        enabled,
        reasons,
      };
    });
    return {
      store_id: outlet.id,
      audiences: outlet.target ?? [],
      packs: {},
      artifacts: reports.filter(({ enabled }) => enabled),
      exclusions: reports.filter(({ enabled }) => !enabled),
      version: 1,
    };
  });
}
