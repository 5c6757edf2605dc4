/*
 * Shows the form for an organisation's legal identity together with a row for each document its
 * entity type asks for. The data, edits and requests live in `useVerification`; the panel passes
 * that same object to each `DocumentRow`, so rows and form see the same state. It keeps only the
 * document waiting for a yes to its removal. Without `onContinue` the profile has its own save
 * button; with it, saving is part of going on to the next step.
 */
import { useState } from 'react';
import { Image, StyleSheet } from 'react-native';
import { type BadgeTone, Button, Sheet, StatusBadge } from '@/components/kit';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import {
  SignupError,
  SignupFormField,
  SignupPrimaryButton,
  SignupSection,
  SignupSegmentedControl,
  SignupStack,
} from '@/components/signup';
import type { BusinessDocument } from '@/services/catalog/business-api-service';
import { DocumentRow } from './DocumentRow';
import { KINDS_OF_ENTITY } from './document-kinds';
import { useVerification, type VerificationStart } from './use-verification';

const ENTITY_TYPES = [
  { value: 'business', label: 'Business' },
  { value: 'individual', label: 'Individual' },
] as const;

/**
 * A status that isn't listed gives undefined, and the section then has no badge.
 */
const STATUSES: Partial<Record<string, { label: string; tone: BadgeTone }>> = {
  pending: { label: 'In review', tone: 'warning' },
  approved: { label: 'Verified', tone: 'success' },
  rejected: { label: 'Not accepted', tone: 'danger' },
};

interface BusinessVerificationPanelProps {
  merchantId: string;
  /** What `extractMerchantProfileState` gives. */
  start: VerificationStart;
  /**
   * False locks the fields and hides uploading and removing, while documents can still be
   * previewed.
   */
  canEdit?: boolean;
  /**
   * Handed to the hook, which calls it after a saved profile and after a document is added or
   * removed, not after a failure.
   */
  onUpdated?: () => void;
  /** As a step of a wizard: its button saves what was typed and goes on. */
  onContinue?: () => void;
}

/** Who the organisation is by law, and the papers that show it. */
export function BusinessVerificationPanel({
  merchantId,
  start,
  canEdit = true,
  onUpdated,
  onContinue,
}: BusinessVerificationPanelProps) {
  const verification = useVerification(merchantId, start, onUpdated);
  const { profile, edit, isEdited, isSaving, preview } = verification;
  // Holds the document and opens the dialog in one: anything but null shows the question.
  const [toRemove, setToRemove] = useState<BusinessDocument | null>(null);
  const status = STATUSES[verification.kycStatus];
  // Fields are locked during a save because a successful one drops the pending edits, and text
  // typed meanwhile would go with them.
  const editable = canEdit && !isSaving;

  // With nothing edited it goes on at once. Otherwise it goes on only when the save gives true;
  // after a failure the person stays here, with the error shown and the typed text kept.
  const goOn = async () => {
    if (!isEdited || (await verification.saveProfile())) onContinue?.();
  };
  // Clearing the state first closes the dialog at once. `toRemove` still holds the document below,
  // since setting state doesn't change the value this render has captured. The promise can be left
  // alone because `removeDocument` shows its own failures.
  const confirmRemoveDocument = () => {
    setToRemove(null);
    if (toRemove?.id) void verification.removeDocument(toRemove);
  };

  return (
    <SignupStack>
      <SignupSection title="You trade as">
        <SignupSegmentedControl
          label="You trade as"
          value={profile.entityType}
          options={ENTITY_TYPES.map((option) => ({ ...option, disabled: !editable }))}
          onChange={(entityType) => edit({ entityType })}
        />
        {profile.entityType === 'business' ? (
          <SignupFormField
            label="Registered legal name"
            placeholder="As on your registration"
            autoCapitalize="words"
            editable={editable}
            value={profile.legalName}
            onChangeText={(legalName) => edit({ legalName })}
          />
        ) : null}
        <SignupFormField
          label="TIN"
          placeholder="Tax identification number"
          autoCapitalize="characters"
          autoCorrect={false}
          editable={editable}
          value={profile.tin}
          onChangeText={(tin) => edit({ tin })}
        />
        {canEdit && !onContinue ? (
          <Button
            variant="secondary"
            title="Save profile"
            disabled={!isEdited}
            loading={isSaving}
            onPress={() => void verification.saveProfile()}
          />
        ) : null}
      </SignupSection>

      <SignupSection
        title="Documents"
        helper="A clear photo of each. You can sell in your store without them."
        badge={status ? <StatusBadge {...status} /> : null}
      >
        {KINDS_OF_ENTITY[profile.entityType].map((kind) => (
          <DocumentRow key={kind} kind={kind} verification={verification} canEdit={canEdit} onRemove={setToRemove} />
        ))}
        <SignupError>{verification.error}</SignupError>
      </SignupSection>

      {onContinue ? (
        <SignupStack gap={8}>
          <SignupPrimaryButton
            label="Continue"
            loading={isSaving}
            disabled={verification.uploadingKind !== null && !isSaving}
            onPress={() => void goOn()}
          />
          <SignupPrimaryButton variant="ghost" label="Skip for now" onPress={onContinue} />
        </SignupStack>
      ) : null}

      <ConfirmModal
        visible={toRemove !== null}
        title="Remove this document?"
        message="It will no longer be reviewed. You can upload another one afterwards."
        confirmText="Remove"
        confirmStyle="destructive"
        onConfirm={confirmRemoveDocument}
        onCancel={() => setToRemove(null)}
      />
      <Sheet
        visible={preview !== null}
        onClose={verification.closePreview}
        title={preview?.title}
        footer={<Button fullWidth variant="secondary" title="Close" onPress={verification.closePreview} />}
      >
        {preview ? (
          <Image
            source={{ uri: preview.url }}
            accessibilityLabel={preview.title}
            resizeMode="contain"
            style={styles.preview}
          />
        ) : null}
      </Sheet>
    </SignupStack>
  );
}

/**
 * An image loaded from a URL has no size of its own in React Native, so without a height the
 * preview would take up no room.
 */
const styles = StyleSheet.create({ preview: { width: '100%', height: 360 } });
