import type { PrintOptions } from './printer';

/** What a printer's profile knows beside the text. */
export interface HardwareCommands {
  init?: string;
  openDrawer?: string;
  beep?: string;
}

/** The drawer opens while the receipt prints; the beep says that it is done. */
export function applyPrintHardwareCommands(
  data: string,
  { openDrawer = '', beep = '' }: HardwareCommands,
  options: Pick<PrintOptions, 'openCashDrawer' | 'beep'>,
): string {
  return `${options.openCashDrawer ? openDrawer : ''}${data}${options.beep ? beep : ''}`;
}

export function buildCashDrawerKickPayload({ init = '', openDrawer }: HardwareCommands): string | null {
  return openDrawer ? init + openDrawer : null;
}
