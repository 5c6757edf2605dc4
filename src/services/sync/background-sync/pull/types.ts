/** What a pull of the server's changes did. */
export interface PullResult {
  /** Changes applied. */
  processed: number;
  ok: boolean;
  /** Why it failed, or why it didn't run. */
  error?: string;
  /** What was thrown then. */
  failure?: unknown;
  /** Nothing was pulled: sync is paused, a download was put off, or there is nothing to pull for. */
  skipped?: boolean;
  /** The server has more than one pull takes. */
  hasMore?: boolean;
  /** The outlet still waits to be downloaded anew. */
  recoveryPending?: boolean;
  /** A download was put off because a sale is open. */
  deferredSelling?: boolean;
  /** A page could not be written here: the cursor stays, and the page comes again. */
  localApplyFailed?: boolean;
  /** The server refuses this device. */
  terminalDeviceDenial?: string | null;
}
