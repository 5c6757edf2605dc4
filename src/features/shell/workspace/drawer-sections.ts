/*
 * Builds the drawer's two sections for one person and turns an option's key into the address it
 * opens. The key joins the two halves: whatever buildDrawerSections can put in a section has its
 * entry in HREFS, so a new option needs a line in both.
 */
import { FISCAL_INBOX_HREF, FISCAL_INBOX_REPORT_ID } from '@/lib/fiscal/inbox';
import { isMerchantHomeRole } from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF, REGISTER_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import type { DrawerSection } from './drawer-option';

const HREFS: Readonly<Record<string, string>> = {
  home: TILL_HOME_HREF,
  store: REGISTER_HREF,
  sync: '/sync',
  'printer-settings': '/printer-settings',
  [FISCAL_INBOX_REPORT_ID]: FISCAL_INBOX_HREF,
  'switch-store': '/switch-store',
  'control-centre': CONTROL_CENTRE_HOME_HREF,
};

/**
 * A key without an entry, such as 'sign-out', gives undefined, so a caller has to handle that
 * case.
 */
export const resolveDrawerHref = (key: string): string | undefined => HREFS[key];

/** The places of the outlet's workspace, for this person. */
export function buildDrawerSections(viewer: {
  role?: string | null;
  isField: boolean;
  hasFiscalInbox?: boolean;
}): DrawerSection[] {
  const work: DrawerSection = {
    title: null,
    options: [
      { key: 'home', label: 'Home', icon: 'home-outline' },
      ...(viewer.isField ? [] : [{ key: 'store', label: 'Till', icon: 'cart-outline' } as const]),
      ...(viewer.hasFiscalInbox
        ? [{ key: FISCAL_INBOX_REPORT_ID, label: 'Fiscal inbox', icon: 'receipt-outline' } as const]
        : []),
      { key: 'sync', label: 'Sync', icon: 'cloud-upload-outline' },
      { key: 'printer-settings', label: 'Printers', icon: 'print-outline' },
    ],
  };
  const organisation: DrawerSection = {
    title: 'Outlets',
    options: [
      { key: 'switch-store', label: 'Switch store', icon: 'swap-horizontal-outline' },
      ...(isMerchantHomeRole(viewer.role)
        ? [{ key: 'control-centre', label: 'Control Centre', icon: 'business-outline' } as const]
        : []),
    ],
  };
  // Neither section can be empty: 'home' and 'switch-store' are there whatever the viewer's flags
  // say, and each comes first in its section.
  return [work, organisation];
}
