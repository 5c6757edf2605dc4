/*
 * Puts a Question to the user and carries it out once confirmed. The words that run gives become
 * the success toast and onDone follows; an error becomes a warning, with the question's failure
 * text to fall back on.
 */
import { useState } from 'react';
import { ConfirmDeleteModal } from '@/components/organisation/dialogs/ConfirmDeleteModal';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { messageOr } from '@/lib/values/error-message';
import type { Question } from '../questions';

interface ConfirmQuestionProps {
  question: Question;
  onClose(): void;
  onDone(): void;
}

/** Stays open after a failure, for another try. */
export function ConfirmQuestion({ question, onClose, onDone }: ConfirmQuestionProps) {
  const { title, message, label, isHarmless, code, failure, run } = question;
  const [isBusy, setIsBusy] = useState(false);
  const confirm = async () => {
    setIsBusy(true);
    try {
      showSuccessToast(await run());
      onDone();
    } catch (error) {
      showWarningToast(messageOr(error, failure));
    }
    // Reached after success and failure alike; without it a failed attempt would leave the dialog
    // busy.
    setIsBusy(false);
  };
  return (
    <ConfirmDeleteModal
      title={title}
      message={message}
      confirmLabel={label}
      isHarmless={isHarmless}
      busy={isBusy}
      confirmPhrase={code}
      confirmAsCode
      onClose={onClose}
      onConfirm={() => void confirm()}
    />
  );
}
