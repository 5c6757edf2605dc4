import { createContext, use } from 'react';

/** The navigators say it for each of their screens. What stands in none of them is always in sight. */
export const InFrontContext = createContext(true);

/** False on a screen that stays mounted behind another: it should read and listen as little as it can. */
export const useIsInFront = (): boolean => use(InFrontContext);
