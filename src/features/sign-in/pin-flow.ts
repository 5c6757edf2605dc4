import { createStore } from 'zustand/vanilla';
import { newPasscodeError, PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { ApiError } from '@/lib/api/api-error';
import { authService } from '@/services/access/auth';

export interface PinState {
  mode: 'enter' | 'new' | 'confirm';
  digits: string;
  error: string | null;
  isBusy: boolean;
}

/** After the password: the person enters the PIN of the till, or sets a new one with the password as proof. */
export function createPinFlow(options: {
  /** From the sign-in with the password; good for the change of the PIN only. */
  token: string;
  password: string;
  /** Signs in with the PIN; fails when it doesn't. */
  onPinReady: (pin: string) => Promise<void>;
}) {
  const { token, password, onPinReady } = options;
  const store = createStore<PinState>(() => ({ mode: 'enter', digits: '', error: null, isBusy: false }));
  const set = (change: Partial<PinState>) => store.setState(change);
  let firstEntry = '';

  async function submit(work: () => Promise<void>, fallback: string, mode: PinState['mode']): Promise<void> {
    set({ isBusy: true, error: null });
    try {
      await work();
    } catch (error) {
      set({ error: error instanceof ApiError && error.message ? error.message : fallback, digits: '', mode });
    } finally {
      set({ isBusy: false });
    }
  }

  async function complete(pin: string): Promise<void> {
    const { mode } = store.getState();
    if (mode === 'enter') return submit(() => onPinReady(pin), 'That PIN did not sign you in.', 'enter');
    if (mode === 'new') {
      const error = newPasscodeError(pin);
      if (!error) firstEntry = pin;
      return set({ error, digits: '', mode: error ? 'new' : 'confirm' });
    }
    if (pin !== firstEntry) return set({ error: 'PINs do not match.', digits: '', mode: 'new' });
    const saveAndSignIn = async () => {
      await authService.updatePasscode({ currentPassword: password, newPasscode: pin }, { token });
      await onPinReady(pin);
    };
    return submit(saveAndSignIn, 'Could not save that PIN.', 'new');
  }

  return {
    store,
    /** The last digit goes on by itself. */
    async enter(digits: string): Promise<void> {
      set({ digits });
      if (digits.length === PASSCODE_LENGTH) await complete(digits);
    },
    chooseNew: () => set({ mode: 'new', digits: '', error: null }),
  };
}
