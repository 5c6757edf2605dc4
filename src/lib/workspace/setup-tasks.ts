/**
 * Lists what an owner still has to set up. Verification stands before branding, and callers may
 * rely on that order to pick the most important task. An outlet that is missing or null adds no
 * branding task.
 */
export interface SetupTask {
  id: string;
  label: string;
  description: string;
  count?: number;
  route: string;
}

interface Branding {
  logo_url: string | null;
  banner_image_url: string | null;
}

const VERIFICATION: SetupTask = {
  id: 'business-kyc',
  label: 'Verify your business',
  description: 'Submit identity documents to unlock payouts and marketplace go-live',
  route: '/merchant/profile',
};

function brandingTasks({ logo_url, banner_image_url }: Branding): SetupTask[] {
  // An empty address counts as missing too. Without a logo only, the text reads "Upload your store
  // icon with crop preview" and the count is 1.
  const missing = [...(logo_url ? [] : ['icon']), ...(banner_image_url ? [] : ['banner'])];
  if (missing.length === 0) return [];
  const description = `Upload your store ${missing.join(' and ')} with crop preview`;
  return [
    {
      id: 'store-branding',
      label: 'Add store branding',
      description,
      count: missing.length,
      route: '/merchant/outlets?tab=storefront',
    },
  ];
}

/** What an owner has left to do, the most important first. */
export function listSetupTasks(facts: { needsVerification: boolean; outlet?: Branding | null }): SetupTask[] {
  return [...(facts.needsVerification ? [VERIFICATION] : []), ...(facts.outlet ? brandingTasks(facts.outlet) : [])];
}
