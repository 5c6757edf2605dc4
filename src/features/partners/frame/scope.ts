import { createContext, use } from 'react';
import type { PartnersScope } from '@/components/organisation/use-partners-scope';

/** Once the gate has let the person in, there is an outlet. */
export type OpenScope = PartnersScope & { storeId: string };

export const PartnersScopeContext = createContext<OpenScope | null>(null);

export function useOpenScope(): OpenScope {
  const scope = use(PartnersScopeContext);
  if (!scope) throw new Error('a partner screen stands inside of PartnersAccessGate');
  return scope;
}
