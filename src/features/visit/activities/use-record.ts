/*
 * The saving step for activity forms: a form hands over its built payload, and the hook either
 * says what is missing or records it under the visit and closes the form.
 */
import { useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import type { ActivityPayloadResult, VisitActivityType } from '@/lib/field/activities';
import { messageOr } from '@/lib/values/error-message';
import { recordVisitActivity } from '@/services/field';
import type { ActivityFormProps } from './parts';

/** Records what a form has put together, or says what it lacks. Once recorded, the form closes. */
export function useRecord(form: ActivityFormProps, activityType: VisitActivityType) {
  const { storeId, visitId, agentUserId, onClose } = form;
  const [isSaving, setIsSaving] = useState(false);
  async function record(built: ActivityPayloadResult<object>) {
    // Returns before isSaving is set, so the form stays usable for completing it.
    if (!built.ok) return showAlert('Not saved yet', built.message);
    setIsSaving(true);
    try {
      await recordVisitActivity({ storeId, visitId, agentUserId, activityType, payload: built.payload });
      showSuccessToast('Recorded on this visit');
      onClose();
    } catch (error) {
      showAlert('Not saved', messageOr(error, 'This could not be recorded. Try again.'));
      // Only a failure ends the saving state. After success it stays on while the form closes, so
      // a button bound to it can't record twice.
      setIsSaving(false);
    }
  }
  return { isSaving, record };
}
