import { createContext, type RefObject } from 'react';
import type { View } from 'react-native';

/** The overlay that a component stands in; null on the page. */
export const LayerContext = createContext<RefObject<View | null> | null>(null);
