/*
 * Shows one kind of document with its state and the actions that state allows. The row holds no
 * state: it finds its document in the shared `verification` object and calls that object's
 * methods, except for removal, which it hands to `onRemove`. A missing document can be uploaded, a
 * rejected one replaced, and an approved one only previewed.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, KIT_RADIUS } from '@/components/kit';
import { SignupText } from '@/components/signup';
import type { BusinessDocument } from '@/services/catalog/business-api-service';
import { useThemeColor } from '@/theme/theme-store';
import { documentOfKind, labelOfKind } from './document-kinds';
import type { Verification } from './use-verification';

interface DocumentRowProps {
  kind: string;
  verification: Verification;
  canEdit: boolean;
  /**
   * Only asks for the removal; the panel confirms it before anything is deleted.
   */
  onRemove: (document: BusinessDocument) => void;
}

export function DocumentRow({ kind, verification, canEdit, onRemove }: DocumentRowProps) {
  const colors = useThemeColor();
  const { documents, uploadingKind, previewingId, removingId } = verification;
  // For a business registration this may be an operating permit, so what is previewed or removed
  // can be of another type than `kind`.
  const document = documentOfKind(documents, kind);
  // Without a document the id is undefined while the idle ids are null. The strict comparison
  // keeps those apart, so an empty row isn't taken for a busy one.
  const [isPreviewing, isRemoving] = [previewingId === document?.id, removingId === document?.id];
  // A rejected document keeps its preview and remove buttons and gets the upload button besides.
  const isRejected = document?.status === 'rejected';
  const upload = isRejected ? 'Re-upload' : 'Upload';
  return (
    <View style={[styles.row, { borderColor: colors.surfaceBorderStrong }]}>
      <View style={styles.words}>
        <SignupText tone="strong">{labelOfKind(kind)}</SignupText>
        <SignupText tone={isRejected ? 'error' : 'helper'}>
          {document
            ? [document.status || 'submitted', document.original_filename].filter(Boolean).join(' · ')
            : 'Not uploaded'}
        </SignupText>
        {!document && kind === 'business_registration' ? (
          <SignupText>Operating permit is accepted instead.</SignupText>
        ) : null}
      </View>
      {document?.id ? (
        <Button
          size="sm"
          variant="outline"
          accessibilityLabel="Preview document"
          icon={<Icon name="eye-outline" size={20} color={colors.primary} />}
          loading={isPreviewing}
          disabled={isRemoving}
          onPress={() => void verification.previewDocument(document)}
        />
      ) : null}
      {canEdit && document?.id && document.status !== 'approved' ? (
        <Button
          size="sm"
          variant="outline"
          accessibilityLabel="Remove document"
          icon={<Icon name="trash-outline" size={20} color={colors.danger} />}
          loading={isRemoving}
          disabled={isPreviewing || uploadingKind !== null}
          onPress={() => onRemove(document)}
        />
      ) : null}
      {canEdit && (!document || isRejected) ? (
        <Button
          size="sm"
          variant="secondary"
          title={upload}
          accessibilityLabel={`${upload} ${labelOfKind(kind)}`}
          icon={<Icon name="cloud-upload-outline" size={18} color={colors.primary} />}
          loading={uploadingKind === kind}
          disabled={isRemoving}
          onPress={() => void verification.pickAndUpload(kind)}
        />
      ) : null}
    </View>
  );
}

/**
 * The words ask for 140 before they grow or shrink; where the buttons don't fit beside that, they
 * wrap below.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    padding: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 140, gap: 2 },
});
