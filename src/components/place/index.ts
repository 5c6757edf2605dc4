export { type OutletFacts, openPlace, type Place, PlaceOf, placeOf, usePlace } from './place';
export { useIsOneOfSeveral, useOutletPlace, useOutletPlaces, useProductPlace } from './use-outlet-places';
