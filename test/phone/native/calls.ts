type CallableModule = Record<string, (...values: unknown[]) => unknown>;

const modules = new Map<string, () => CallableModule>();

export const registerCallableModule = (name: string, load: () => CallableModule) => void modules.set(name, load);

/** Calls what the application has registered for the native side. */
export function callApplication(name: string, method: string, ...values: unknown[]): void {
  const module = modules.get(name)?.();
  if (!module?.[method]) throw new Error(`The application has registered no ${name}.${method}`);
  module[method](...values);
}

/** An event of the device, as its modules send them. */
export const emitToDevice = (event: string, ...values: unknown[]) =>
  callApplication('RCTDeviceEventEmitter', 'emit', event, ...values);
