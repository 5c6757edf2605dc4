import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, Sheet } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { mayEndSession } from '@/components/navigation/may-end-session';
import { showSuccessToast } from '@/components/overlays/toast';
import { runQuickFixAction } from '@/services/device/quick-fix';
import type { Report } from '@/services/device/quick-fix/steps';
import { DONE, getQuickFixBody, getQuickFixFooterHint } from '@/services/device/quick-fix/texts';
import { type QuickFixKind, useQuickFixStore } from '@/stores/quick-fix-store';
import { dropTypedWork } from '@/stores/typed-work';
import { ProgressLine } from '../ProgressLine';

/** Stays over the till while a fix runs, whatever sync makes of the trouble meanwhile: nobody sells into a wipe. */
export function QuickFixSheet({ isHidden }: { isHidden: boolean }) {
  const { visible, kind: offered, storeId, dismiss } = useQuickFixStore();
  const [run, setRun] = useState<{ kind: QuickFixKind; step?: string; error?: string } | null>(null);
  const kind = run?.kind ?? offered;
  const { title, body, action } = getQuickFixBody(kind);
  const footerHint = getQuickFixFooterHint();

  async function start() {
    setRun({ kind, step: 'Starting fix…' });
    // The other fixes say themselves what they replace. Only the restart takes what is typed: no update may come.
    if (kind === 'update_app' && !(await mayEndSession({ drops: false }))) return setRun(null);
    const follow: Report = (phase, step) => {
      if (phase === 'restarting' && kind === 'update_app') dropTypedWork();
      setRun({ kind, step });
    };
    const result = await runQuickFixAction(kind, follow, storeId);
    setRun(result.ok ? null : { kind, error: result.error });
    if (result.ok && !result.reloading) showSuccessToast(DONE);
  }

  function close() {
    if (run?.step) return;
    setRun(null);
    if (visible) dismiss();
  }

  return (
    <Sheet visible={!isHidden && (visible || run !== null)} title={title} onClose={close} scroll>
      <View style={styles.body}>
        <Hint variant="md">{body}</Hint>
        {run?.error ? <Banner tone="danger">{run.error}</Banner> : null}
        {run?.step ? (
          <>
            <ProgressLine text={run.step} />
            {footerHint ? <Hint>{footerHint}</Hint> : null}
          </>
        ) : (
          <>
            {action ? <Button title={action} onPress={() => void start()} /> : null}
            <Button title={action ? 'Not now' : 'OK'} variant="secondary" onPress={close} />
          </>
        )}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: 12 } });
