import { getRuntimeTarget, type RuntimeTarget } from '@/platform/app/runtime';
import { initializeSingleInstance, type TabStatus } from '@/platform/tabs/tab-leader';

/** How this copy of the application makes sure that only one of them talks to sync. */
export interface InstanceAdapter {
  name: string;
  /** Somebody can open the application a second time, and is told which copy does what. */
  shouldRenderWarning: boolean;
  initialize(): Promise<TabStatus | 'not_applicable'>;
}

const ADAPTERS: Record<RuntimeTarget, InstanceAdapter> = {
  native: {
    name: 'native-instance-adapter',
    shouldRenderWarning: false,
    initialize: async () => 'not_applicable',
  },
  'web-electron': {
    name: 'electron-instance-adapter',
    shouldRenderWarning: false,
    initialize: async () => 'primary',
  },
  'web-browser': {
    name: 'web-browser-instance-adapter',
    shouldRenderWarning: true,
    initialize: initializeSingleInstance,
  },
};

export const getInstanceAdapter = (): InstanceAdapter => ADAPTERS[getRuntimeTarget()];
