import { createContext, type ReactNode, use } from 'react';
import type { StoreMembershipSummary } from '@/lib/landing/post-login';
import { useAuthStore } from '@/stores/auth-store';
import type { SelectedStore } from '@/stores/session-state';

/** Where a page is: the outlet whose money, phone numbers and times it shows. */
export interface Place {
  /** No leave to read this device: only the open outlet's copy is kept up to date. */
  storeId: string;
  name: string;
  currencyCode: string;
  countryCode: string | null;
  timezone: string | null;
}

export type OutletFacts = Pick<
  StoreMembershipSummary,
  'id' | 'name' | 'merchantId' | 'currencyCode' | 'countryCode' | 'timezone'
>;

export const placeOf = ({ id, name, currencyCode, countryCode, timezone }: OutletFacts): Place => ({
  storeId: id,
  name,
  currencyCode: currencyCode || 'GHS',
  countryCode,
  timezone,
});

const placeOfOpen = (outlet: SelectedStore | null): Place => ({
  storeId: outlet?.id ?? '',
  name: outlet?.name ?? '',
  currencyCode: outlet?.currency_code || 'GHS',
  countryCode: outlet?.country_code ?? null,
  timezone: outlet?.timezone ?? null,
});

const PlaceContext = createContext<Place | null>(null);

/** Around a page, a panel or a sheet that is about another outlet than the open one. Null leaves it where it is. */
export function PlaceOf({ place, children }: { place: Place | null | undefined; children: ReactNode }) {
  const outer = use(PlaceContext);
  return <PlaceContext value={place ?? outer}>{children}</PlaceContext>;
}

/** That of the nearest `PlaceOf` above, else the open outlet. */
export function usePlace(): Place {
  const named = use(PlaceContext);
  const open = useAuthStore(({ selectedStore }) => selectedStore);
  return named ?? placeOfOpen(open);
}

/** At the till, for what isn't drawn. */
export const openPlace = (): Place => placeOfOpen(useAuthStore.getState().selectedStore);
