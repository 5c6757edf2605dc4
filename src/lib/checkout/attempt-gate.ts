export interface CheckoutAttemptGate {
  /** False while another tap holds the gate, and for good once the sale is recorded. */
  claim(): boolean;
  release(): void;
  commit(): void;
  isBusy(): boolean;
}

/** Every payment call makes a new sale, so two quick taps must never both get through. */
export function createCheckoutAttemptGate(): CheckoutAttemptGate {
  let state: 'free' | 'claimed' | 'committed' = 'free';
  return {
    claim() {
      if (state !== 'free') return false;
      state = 'claimed';
      return true;
    },
    release() {
      if (state === 'claimed') state = 'free';
    },
    commit() {
      state = 'committed';
    },
    isBusy: () => state !== 'free',
  };
}
