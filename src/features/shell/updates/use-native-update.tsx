import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { subscribeToAppState } from '@/platform/app/app-state';
import { NativeUpdateModal } from './NativeUpdateModal';
import { type CheckRules, createReinstallPrompt } from './reinstall-prompt';

/** The start has the network to itself first. */
const FIRST_CHECK_AFTER_MS = 3000;

interface NativeUpdateOptions extends Partial<CheckRules> {
  checkOnMount?: boolean;
  checkOnForeground?: boolean;
}

/** Offers a new package that nobody is made to take. Its host draws `UpdateModal`. */
export function useNativeUpdate({
  checkOnMount = true,
  checkOnForeground = true,
  checkIntervalMinutes = 60,
  autoShowModal = true,
}: NativeUpdateOptions = {}) {
  const [{ prompt, UpdateModal }] = useState(createPromptWithModal);
  const state = useStore(prompt.store);
  const checkForUpdate = () => prompt.checkForUpdate({ checkIntervalMinutes, autoShowModal });
  const check = useEffectEvent(checkForUpdate);

  useEffect(() => {
    if (!checkOnMount) return;
    const timer = setTimeout(() => void check(), FIRST_CHECK_AFTER_MS);
    return () => clearTimeout(timer);
  }, [checkOnMount]);

  useEffect(() => {
    if (!checkOnForeground) return;
    return subscribeToAppState((appState) => {
      if (appState === 'active') void check();
    });
  }, [checkOnForeground]);

  const { showUpdateModal, dismissModal } = prompt;
  return { ...state, showUpdateModal, dismissModal, checkForUpdate, UpdateModal };
}

/** The component is made once: a new one for each state would begin the dialog anew in the middle of its download. */
function createPromptWithModal() {
  const prompt = createReinstallPrompt();
  // biome-ignore lint/correctness/noComponentHookFactories: once for each hook, and kept in its state
  return { prompt, UpdateModal: () => <PromptModal prompt={prompt} /> };
}

function PromptModal({ prompt }: { prompt: ReturnType<typeof createReinstallPrompt> }) {
  const { updateInfo, showModal } = useStore(prompt.store);
  if (!updateInfo) return null;
  return (
    <NativeUpdateModal
      visible={showModal}
      updateInfo={updateInfo}
      onDismiss={prompt.dismissModal}
      onUpdateComplete={() => {}}
    />
  );
}
