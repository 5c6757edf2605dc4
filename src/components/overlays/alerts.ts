import { afterModalHistory } from '@/platform/screen/modal-dismiss';

export type SheetButtonStyle = 'default' | 'cancel' | 'destructive';

export interface SheetButton {
  text: string;
  style?: SheetButtonStyle;
  onPress?: () => void;
}

export interface SheetRequest {
  title: string;
  message?: string;
  buttons: readonly SheetButton[];
}

export interface ConfirmOptions {
  cancelText?: string;
  confirmText?: string;
  destructive?: boolean;
}

type SheetTarget = (request: SheetRequest | null) => void;

/** The sheet is gone before a button's action runs, so that the action can open the next one. */
const ACTION_DELAY_MS = 100;

let target: SheetTarget | null = null;
let open: SheetRequest | null = null;

/** The one mounted sheet announces itself here; the function given back empties the slot again. */
export function registerActionSheet(handler: SheetTarget): () => void {
  target = handler;
  return () => {
    if (target === handler) target = null;
  };
}

function dismissButton(request: SheetRequest): SheetButton | undefined {
  return request.buttons.find((button) => button.style === 'cancel');
}

/** Nobody waits for ever: a request that is replaced or closed is answered like one that was tapped away. */
function answerAsDismissed(request: SheetRequest | null): void {
  if (request) dismissButton(request)?.onPress?.();
}

function openSheet(request: SheetRequest): void {
  if (!target) {
    console.warn('[ActionSheet] No ActionSheet mounted. Falling back to console:', request.title, request.message);
    answerAsDismissed(request);
    return;
  }
  const replaced = open;
  open = request;
  target(request);
  answerAsDismissed(replaced);
}

/** A button was pressed, or the sheet was tapped away (no button): closes it, then runs the action. */
export function answerSheet(request: SheetRequest, pressed: SheetButton | undefined = dismissButton(request)): void {
  if (open !== request) return;
  open = null;
  target?.(null);
  const action = pressed?.onPress;
  if (action) setTimeout(() => afterModalHistory(action), ACTION_DELAY_MS);
}

export function hideActionSheet(): void {
  const closed = open;
  open = null;
  target?.(null);
  answerAsDismissed(closed);
}

export function showAlert(title: string, message?: string, buttons: readonly SheetButton[] = [{ text: 'OK' }]): void {
  openSheet({ title, message, buttons });
}

/** A menu of actions. Callers end the list with a "Cancel" of the cancel role. */
export const showActionSheet = showAlert;

export function showInfo(title: string, message?: string, onPress?: () => void): void {
  showAlert(title, message, [{ text: 'OK', onPress }]);
}

export const showError = showInfo;

export function confirm(title: string, message?: string, options: ConfirmOptions = {}): Promise<boolean> {
  return new Promise((resolve) => {
    showAlert(title, message, [
      { text: options.cancelText ?? 'Cancel', style: 'cancel', onPress: () => resolve(false) },
      {
        text: options.confirmText ?? 'Confirm',
        style: options.destructive ? 'destructive' : 'default',
        onPress: () => resolve(true),
      },
    ]);
  });
}
