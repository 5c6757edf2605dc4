import type { ReactNode } from 'react';

/** The platform's own modal windows see to it. */
export const OwnLists = ({ children }: { children: ReactNode }) => children;
