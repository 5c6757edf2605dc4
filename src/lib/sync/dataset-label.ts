/** `app_state`: which of the server's data sets the data on this device belongs to. */
export const DATASET_LABEL_KEY = 'sync:dataset_label';

/** What `app_state` holds, for the bodies of requests. */
let currentLabel: string | null = null;

export function getCurrentDatasetLabel(): string | null {
  return currentLabel;
}

export function setCurrentDatasetLabel(label: string | null | undefined): void {
  currentLabel = label?.trim() || null;
}

/** The server refuses work that was made on another data set than its own. */
export function withDatasetLabel<Body extends object>(body: Body): Body & { dataset_label?: string } {
  return currentLabel ? { ...body, dataset_label: currentLabel } : body;
}

/**
 * A device takes its label once and keeps it. Unsent work from before the label may belong to another data set, so it
 * has to leave first.
 */
export function decideDatasetLabel(input: {
  localLabel: string | null;
  serverLabel: string | null;
  queueDepth: number;
}): 'keep' | 'wait_for_queue' | 'adopt' {
  if (input.localLabel || !input.serverLabel) return 'keep';
  return input.queueDepth > 0 ? 'wait_for_queue' : 'adopt';
}
