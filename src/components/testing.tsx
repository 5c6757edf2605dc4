import { cleanup, render } from '@testing-library/react';
import type { ReactElement, ReactNode } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach } from 'vitest';

afterEach(cleanup);

const METRICS = { frame: { x: 0, y: 0, width: 360, height: 740 }, insets: { top: 0, right: 0, bottom: 0, left: 0 } };

const Device = ({ children }: { children?: ReactNode }) => (
  <SafeAreaProvider initialMetrics={METRICS}>{children}</SafeAreaProvider>
);

/** Draws a part of the kit as on a device, for tests. */
export const renderOnDevice = (element: ReactElement) => render(element, { wrapper: Device });
