/**
 * Defines the actions that a keyboard shortcut can trigger and what is shown about each. One table
 * holds the facts, and the id type, the type guard, the lookup, the ordered list and the payment
 * subset are all derived from it. An action is therefore added in that table alone. The fixed
 * shortcuts at the end stand apart and have no action id. Nothing here listens to keys; the
 * default chords are plain text.
 */
export const SHORTCUT_CATEGORY_LABELS = {
  store: 'Store',
  cartCheckout: 'Cart & Checkout',
  payment: 'Payment',
  receipt: 'Receipt',
  system: 'System',
} as const;

/**
 * The category must be a key of the labels above, so an action in a category without a label
 * doesn't compile.
 */
interface ActionFacts {
  label: string;
  description: string;
  category: keyof typeof SHORTCUT_CATEGORY_LABELS;
  /**
   * Modifiers first, then the code of the physical key, as in "Ctrl+Shift+KeyS".
   */
  defaultChord: string;
  /** It also acts while a text field has the focus. */
  allowInEditable?: boolean;
}

/**
 * The digit makes both label and chord, so 3 gives "Digit3"; the place is only the word in the
 * description.
 */
const selectPayment = (digit: number, place: string): ActionFacts => ({
  label: `Select payment method ${digit}`,
  description: `Choose the ${place} enabled payment method`,
  category: 'payment',
  defaultChord: `Digit${digit}`,
});

/**
 * The order of the entries is the order of the lists derived below. "satisfies" checks each entry
 * but keeps the literal keys, from which the id type is made.
 */
const ACTIONS = {
  focusSearch: {
    label: 'Focus product search',
    description: 'Jump to the product search field on the Store screen',
    category: 'store',
    defaultChord: 'Slash',
  },
  openCart: {
    label: 'Open cart',
    description: 'Open the cart from the Store screen',
    category: 'store',
    defaultChord: 'KeyC',
  },
  clearSearchOrBack: {
    label: 'Clear search / Back / Dismiss',
    description: 'Clear Store search, go back from cart/checkout, or dismiss checkout overlays',
    category: 'cartCheckout',
    defaultChord: 'Escape',
    allowInEditable: true,
  },
  primaryContinue: {
    label: 'Continue / Confirm',
    description: 'Store/cart → Checkout, open payment from checkout, first payment method, or Done on receipt',
    category: 'cartCheckout',
    defaultChord: 'Enter',
  },
  printReceipt: {
    label: 'Print / share receipt',
    description: 'Print the receipt (or share PDF in digital mode)',
    category: 'receipt',
    defaultChord: 'KeyP',
  },
  loadOnlinePayments: {
    label: 'Load online payment methods',
    description: 'Request online payment methods on the payment screen',
    category: 'payment',
    defaultChord: 'KeyL',
  },
  selectPayment1: selectPayment(1, 'first'),
  selectPayment2: selectPayment(2, 'second'),
  selectPayment3: selectPayment(3, 'third'),
  selectPayment4: selectPayment(4, 'fourth'),
  selectPayment5: selectPayment(5, 'fifth'),
  selectPayment6: selectPayment(6, 'sixth'),
  selectPayment7: selectPayment(7, 'seventh'),
  selectPayment8: selectPayment(8, 'eighth'),
  selectPayment9: selectPayment(9, 'ninth'),
  forceSync: {
    label: 'Force sync now',
    description: 'Sync at once; the same command is in the desktop app’s menu',
    category: 'system',
    defaultChord: 'Ctrl+Shift+KeyS',
  },
  openCashDrawer: {
    label: 'Open cash drawer (No Sale)',
    description: 'Pulse the cash drawer without a sale (permission-gated)',
    category: 'store',
    defaultChord: 'F8',
    allowInEditable: true,
  },
  pauseTill: {
    label: 'Pause current sale',
    description: 'Park the live cart and start a new sale on this device',
    category: 'cartCheckout',
    defaultChord: 'KeyH',
  },
} satisfies Record<string, ActionFacts>;

export type ShortcutActionId = keyof typeof ACTIONS;
export type ShortcutAction = ActionFacts & { id: ShortcutActionId };

/**
 * Object.hasOwn refuses inherited names such as "toString", which the "in" operator would let
 * through.
 */
export const isShortcutActionId = (value: unknown): value is ShortcutActionId =>
  typeof value === 'string' && Object.hasOwn(ACTIONS, value);

/**
 * The wider type lets a caller read allowInEditable from an entry that doesn't set it.
 */
export const SHORTCUT_ACTION_BY_ID: Readonly<Record<ShortcutActionId, ActionFacts>> = ACTIONS;

/**
 * Object.keys returns plain strings; filtering with the guard narrows them to ids without a cast.
 */
export const SHORTCUT_ACTIONS: readonly ShortcutAction[] = Object.keys(ACTIONS)
  .filter(isShortcutActionId)
  .map((id) => ({ id, ...ACTIONS[id] }));

/**
 * Chosen by the prefix of the id, in table order, so index 0 is the first payment method. An
 * action with another purpose must not start with this prefix.
 */
export const PAYMENT_DIGIT_ACTIONS = SHORTCUT_ACTIONS.map(({ id }) => id).filter((id) =>
  id.startsWith('selectPayment'),
);

/** Shown beside the actions; nobody can change them. */
export const FIXED_SHORTCUT_INFO = [
  { label: 'Session lock (hold)', chord: '` (hold 3s)', description: 'Hold Backquote to lock the POS session' },
  { label: 'Session lock (instant)', chord: 'Ctrl+`', description: 'Lock the POS session immediately' },
  {
    label: 'USB barcode scanner',
    chord: 'Scan (no focus needed)',
    description: 'Keyboard-wedge scanners work anywhere on Store — adds the product default sell unit (not remappable)',
  },
] as const;
