export type Listener = (payload: unknown) => unknown;

/** Calls each event's listeners in the order in which they were added, and waits for none of them. */
export class EventEmitter {
  readonly listeners = new Map<string, Listener[]>();

  on(event: string, listener: Listener): this {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener]);
    return this;
  }

  /** A listener that was added more than once is gone altogether. */
  off(event: string, listener: Listener): this {
    const added = this.listeners.get(event);
    if (added) {
      this.listeners.set(
        event,
        added.filter((other) => other !== listener),
      );
    }
    return this;
  }

  removeListener(event: string, listener: Listener): this {
    return this.off(event, listener);
  }

  /** True when anybody has ever listened to the event. A listener that fails keeps it from none of the others. */
  emit(event: string, payload?: unknown): boolean {
    const added = this.listeners.get(event);
    for (const listener of added ?? []) void call(listener, event, payload);
    return added !== undefined;
  }
}

async function call(listener: Listener, event: string, payload: unknown): Promise<void> {
  try {
    await listener(payload);
  } catch (error) {
    console.error(`[Socket] A listener of ${event} failed`, error);
  }
}
