export { type OutletFacts, openPlace, type Place, PlaceOf, placeOf, usePlace } from './place';
export { useOutletPlace, useOutletPlaces, useProductPlace } from './use-outlet-places';
