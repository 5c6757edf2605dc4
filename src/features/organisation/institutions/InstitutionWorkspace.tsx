/*
 * Shows an institution's settings as cards that are saved one by one, above the list of its
 * departments. For each card, cardOf supplies the current value, a way to change it and what to do
 * once it is saved, all backed by the parent's edits. The saves run through useSave, which passes
 * the updated institution up, lets the card's edit go and shows an alert; after a failure the edit
 * stays. The finished cards go to DepartmentsSection as its header, so cards and departments form
 * one list.
 */
import { useRouter } from 'expo-router';
import type { ReactNode, RefObject } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import type { Edits } from '@/components/data/use-edits';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, Card, StatusBadge, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showAlert } from '@/components/overlays/alerts';
import { useMasterDetailSplit } from '@/components/split';
import { getDepartmentLabel } from '@/lib/customers/departments';
import { splitNotices } from '@/lib/customers/institution-settings';
import { formatMajorUnitsFromCents, parseMajorUnitsToCents } from '@/lib/customers/partners/amounts';
import {
  type BuyerInstitution,
  noticesChangedText,
  noticesSavedMeanwhile,
  saveInstitutionLabeling,
  saveInstitutionMinimumOrder,
  saveInstitutionNotices,
} from '@/services/customers/institution-desk';
import { institutionOutletStoreId } from '@/services/customers/institutions';
import { useThemeColor } from '@/theme/theme-store';
import type { UnansweredSends } from './DepartmentSheet';
import { type DepartmentEdits, DepartmentsSection } from './DepartmentsSection';

interface InstitutionWorkspaceProps {
  institution: BuyerInstitution;
  onChanged(institution: BuyerInstitution): void;
  /** The page's: what was typed stays while somebody looks at another institution. */
  edits: {
    settings: Edits<InstitutionEdit>;
    departments: Edits<DepartmentEdits>;
    unanswered: RefObject<UnansweredSends>;
  };
}

export interface InstitutionEdit {
  isBranch: boolean;
  /**
   * The text as typed, in major units; it is turned into cents only when it is saved.
   */
  minimumOrder: string;
  /** With the notices that were there when that began. */
  notices: { seen: string; text: string };
}

/**
 * The saved settings in the form the cards edit. Missing notices become an empty string, and seen
 * and text start out equal.
 */
const settingsOf = (institution: BuyerInstitution): InstitutionEdit => ({
  isBranch: getDepartmentLabel(institution) === 'Branch',
  minimumOrder: formatMajorUnitsFromCents(institution.minimum_order_cents),
  notices: { seen: institution.notices ?? '', text: institution.notices ?? '' },
});

/** One institution: how it orders, and its departments. */
export function InstitutionWorkspace({ institution, onChanged, edits }: InstitutionWorkspaceProps) {
  // Alone, the page has the name in its head.
  const isSplit = useMasterDetailSplit();
  // Serves as the base both for reading a card's value and for changing it.
  const now = settingsOf(institution);
  // Each card is saved by itself.
  const cardOf = <Field extends keyof InstitutionEdit>(field: Field): CardProps<Field> => {
    // One key for each institution and field, such as "42 notices". Saving one card therefore
    // drops only its own edit and leaves unsaved input in the other two alone.
    const key = `${institution.id} ${field}`;
    return {
      institution,
      value: edits.settings.over(key, now)[field],
      change: (value) => edits.settings.change(key, now, { [field]: value }),
      onSaved: (changed) => {
        // The parent gets the changed institution as the edit is dropped, so the card goes on from
        // the new saved value and not from the old one.
        onChanged(changed);
        edits.settings.drop(key);
      },
    };
  };
  const settings = (
    <View style={styles.settings}>
      <View>
        {isSplit ? (
          <Label role="heading" aria-level={2} variant="lg" weight="bold">
            {institution.name}
          </Label>
        ) : null}
        <Hint>{`Institution setup and ${getDepartmentLabel(institution, true)} workspace`}</Hint>
      </View>
      <LabelingCard {...cardOf('isBranch')} />
      <MinimumOrderCard {...cardOf('minimumOrder')} />
      <NoticesCard {...cardOf('notices')} />
      <PartnersInvitesNotice storeId={institutionOutletStoreId(institution)} />
    </View>
  );
  return (
    <DepartmentsSection
      institution={institution}
      header={settings}
      edits={edits.departments}
      unanswered={edits.unanswered}
    />
  );
}

/**
 * Ties value and change to the type of one field: the labeling card gets a boolean, the minimum
 * order card a string and the notices card its pair of texts.
 */
interface CardProps<Field extends keyof InstitutionEdit> {
  institution: BuyerInstitution;
  value: InstitutionEdit[Field];
  change(value: InstitutionEdit[Field]): void;
  onSaved(institution: BuyerInstitution): void;
}

/** Each save keeps only its own button busy. */
function useSave(
  { onSaved }: Pick<CardProps<'notices'>, 'onSaved'>,
  saved: (institution: BuyerInstitution) => string,
  failed: string,
) {
  const [isSaving, run] = useOneAtATime();
  // Takes the request as a function, so it starts inside run and its failure lands in this catch.
  // When it rejects, onSaved isn't reached, and so the card keeps what was typed.
  const save = (work: () => Promise<BuyerInstitution>) =>
    void run(async () => {
      try {
        const changed = await work();
        onSaved(changed);
        // Worded from the institution that came back, not from the value that was sent.
        showAlert('Saved', saved(changed));
      } catch (error) {
        console.warn('[Institutions] save failed', error);
        // Asked for every card's failure; where it has no text of its own to give, the card's
        // general message is shown.
        showAlert('Error', noticesChangedText(error) ?? failed);
      }
    });
  return { isSaving, save };
}

function SettingsCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>{title}</SectionHeading>
      {children}
    </Card>
  );
}

function LabelingCard(props: CardProps<'isBranch'>) {
  const colors = useThemeColor();
  const { id } = props.institution;
  // The unsaved choice. The first button only flips it, and nothing goes to the server until Save
  // Labeling is pressed.
  const isBranch = props.value;
  const { isSaving, save } = useSave(
    props,
    (changed) => `${getDepartmentLabel(changed)} labeling has been updated.`,
    'Failed to update institution settings.',
  );
  return (
    <SettingsCard title="Institution Settings">
      <View style={styles.line}>
        <Label style={styles.grows}>Use Branch Labeling</Label>
        <Button
          variant="outline"
          size="sm"
          title={isBranch ? 'Branch' : 'Department'}
          accessibilityLabel={`Use Branch Labeling: ${isBranch ? 'Branch' : 'Department'}`}
          icon={<Icon name={isBranch ? 'checkmark-circle' : 'ellipse-outline'} size={18} color={colors.primary} />}
          onPress={() => props.change(!isBranch)}
        />
      </View>
      <Button
        variant="secondary"
        size="sm"
        title="Save Labeling"
        loading={isSaving}
        style={styles.save}
        onPress={() => save(() => saveInstitutionLabeling(id, isBranch))}
      />
    </SettingsCard>
  );
}

function MinimumOrderCard(props: CardProps<'minimumOrder'>) {
  const { id } = props.institution;
  const text = props.value;
  const { isSaving, save } = useSave(
    props,
    () => 'Institution minimum order has been updated.',
    'Failed to update institution minimum order.',
  );
  // Shared by the button and the keyboard's submit, so both go through the same check.
  const handleSaveMinimumOrder = () => {
    const cents = parseMajorUnitsToCents(text);
    // Null means that the text couldn't be read as an amount, and nothing is sent. The test must
    // be for null and not for a falsy value, because 0 cents is a valid minimum.
    if (cents === null) return showAlert('Validation Error', 'Minimum order must be a non-negative whole number.');
    save(() => saveInstitutionMinimumOrder(id, cents));
  };
  return (
    <SettingsCard title="Minimum Order">
      <View style={styles.line}>
        <TextField
          accessibilityLabel="Minimum Order"
          placeholder="400"
          inputMode="numeric"
          value={text}
          onChangeText={props.change}
          onSubmitEditing={handleSaveMinimumOrder}
          containerStyle={styles.grows}
        />
        <Button variant="secondary" title="Save Minimum" loading={isSaving} onPress={handleSaveMinimumOrder} />
      </View>
    </SettingsCard>
  );
}

function NoticesCard(props: CardProps<'notices'>) {
  const colors = useThemeColor();
  const { id } = props.institution;
  // The notices as they were when typing began travel with the text through each change, and the
  // save sends both, so the edit carries the version it was based on.
  const { seen, text } = props.value;
  const { isSaving, save } = useSave(
    props,
    () => 'Institution notices have been updated.',
    'Failed to update institution notices.',
  );
  const saveNotices = () =>
    saveInstitutionNotices(id, text, seen).catch((error) => {
      // They are told of them, and the next save may replace them.
      const theirs = noticesSavedMeanwhile(error);
      // Only seen moves on, and the typed text stays. Say seen is "A", the text is "A :: B" and
      // somebody else has saved "C": the edit becomes seen "C" with text "A :: B", and the next
      // save goes out against "C". The test is for null because notices emptied by somebody else
      // are an answer too.
      if (theirs !== null) props.change({ seen: theirs, text });
      // Thrown again so that useSave shows its alert and skips onSaved, which would drop the edit
      // just updated.
      throw error;
    });
  const { committed, draft } = splitNotices(text, seen);
  // Two committed notices and a draft get the badges 1, 2 and Draft. The badges are also the React
  // keys, and they stay unique because the numbers come from positions and at most one draft is
  // added.
  const shown = [...committed.map((notice, at) => ({ badge: String(at + 1), notice }))];
  if (draft) shown.push({ badge: 'Draft', notice: draft });
  // The field is locked during a save, because success drops the edit and would take along
  // anything typed in the meantime.
  return (
    <SettingsCard title="Marketplace Notices">
      <TextField
        accessibilityLabel="Marketplace Notices"
        placeholder="Message one :: Message two :: Message three"
        multiline
        numberOfLines={3}
        value={text}
        editable={!isSaving}
        onChangeText={(typed) => props.change({ seen, text: typed })}
      />
      {shown.length > 0 ? (
        <View style={[styles.preview, { backgroundColor: colors.backgroundSoft }]}>
          <Hint>Notices Preview</Hint>
          {shown.map(({ badge, notice }) => (
            <View key={badge} style={styles.notice}>
              <StatusBadge label={badge} tone={badge === 'Draft' ? 'warning' : 'primary'} />
              <Label variant="sm" style={styles.grows}>
                {notice}
              </Label>
            </View>
          ))}
        </View>
      ) : null}
      <Button
        variant="secondary"
        size="sm"
        title="Save Notices"
        loading={isSaving}
        style={styles.save}
        onPress={() => save(saveNotices)}
      />
    </SettingsCard>
  );
}

/**
 * Both the check and the button use this path, so the notice shows only where the screen it leads
 * to exists.
 */
const INVITATIONS = '/partners/invitations';

function PartnersInvitesNotice({ storeId }: { storeId: string }) {
  const router = useRouter();
  const colors = useThemeColor();
  const screenExists = useScreenExists();
  // Stands after the hooks, since React needs them called in the same order on every render.
  if (!screenExists(INVITATIONS)) return null;
  return (
    <Card style={styles.line}>
      <Icon name="people-outline" size={24} color={colors.primary} />
      <View style={styles.grows}>
        <Label>Invite people with Partners</Label>
        <Hint>
          Online sign-up links now come from Partners → Invitations (QR code, phone check, optional approval, expiry and
          limits). Links you already shared keep working until they expire.
        </Hint>
      </View>
      <IconButton
        icon="arrow-forward"
        label="Open partner invitations"
        onPress={() => router.push({ pathname: INVITATIONS, params: { storeId } })}
      />
    </Card>
  );
}

/**
 * The line style lays out rows inside the cards and also the whole partner notice, so changing it
 * moves both.
 */
const styles = StyleSheet.create({
  settings: { gap: 16 },
  card: { gap: 12 },
  save: { alignSelf: 'flex-end' },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  grows: { flex: 1, minWidth: 0 },
  preview: { gap: 8, padding: 12, borderRadius: 12 },
  notice: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
