/** What GRA hands out for trying its sandbox. The application has no test key of its own. */
export interface GraSandboxSample {
  tin: string;
  branch: string;
  security_key?: string | null;
  key_missing?: boolean;
}

export const showGraSandboxTestDetailsButton = (mode: string, isOffered: boolean): boolean =>
  mode === 'sandbox' && isOffered;

/** Gives what to tell the person; a key that was typed stays when the sample has none. */
export function applyGraSandboxSampleToForm(
  sample: GraSandboxSample,
  fields: Record<'onTinChange' | 'onBranchChange' | 'onKeyChange', (text: string) => void>,
): string | null {
  fields.onTinChange(sample.tin);
  fields.onBranchChange(sample.branch);
  const key = sample.security_key?.trim();
  if (!key) return 'Test key not configured on this server.';
  fields.onKeyChange(key);
  return null;
}
