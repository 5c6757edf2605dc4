/*
 * Gives sign-in tests a handle on alerts: the registered handler keeps the latest request, which
 * `current` returns and `press` waits for, then answers.
 */
import { afterAll, afterEach, vi } from 'vitest';
import { answerSheet, registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';

export interface Alerts {
  /** What the person sees now. */
  current(): SheetRequest | null;
  /** Waits for an alert and presses one of its buttons. */
  press(text: string): Promise<SheetRequest>;
}

export function withAlerts(): Alerts {
  let sheet: SheetRequest | null = null;
  const unregister = registerActionSheet((request) => {
    sheet = request;
  });
  afterAll(unregister);
  afterEach(() => {
    // Dropped after each test, or the next `press` would find this test's request and not wait.
    sheet = null;
  });
  return {
    current: () => sheet,
    async press(text) {
      const request = await vi.waitFor(() => sheet ?? Promise.reject(new Error('No alert')));
      const button = request.buttons.find((one) => one.text === text);
      if (!button) throw new Error(`${request.title} has no button "${text}"`);
      answerSheet(request, button);
      return request;
    },
  };
}
