import { getRuntimeTarget } from '@/platform/app/runtime';
import { hasTypedWork } from '@/stores/typed-work';

/** A reload and the closing of a tab ask before they take typed work, as every other way off a page does. */
export function askBeforeUnload(): () => void {
  // The desktop shell's window would stay open without a question.
  if (getRuntimeTarget() !== 'web-browser') return () => {};
  const ask = (event: BeforeUnloadEvent) => {
    if (hasTypedWork()) event.preventDefault();
  };
  window.addEventListener('beforeunload', ask);
  return () => window.removeEventListener('beforeunload', ask);
}
