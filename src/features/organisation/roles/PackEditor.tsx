/*
 * Edits one role pack in a sheet, or makes a new one when it is given none. The fields start from
 * a snapshot taken at opening, and saving checks them, then sends either the changes since that
 * snapshot or a whole new pack. The parent closes the sheet through onSaved; a failure leaves it
 * open with everything typed still there.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAttempt } from '@/components/data/use-attempt';
import { Sheet, TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { SheetActions } from '@/components/kit/SheetActions';
import { showAlert } from '@/components/overlays/alerts';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { type RolePackRecord, type RoleRecord, rolePackService } from '@/services/session/staff';

interface PackEditorProps {
  merchantId: string | null;
  /** Null for a new one. */
  pack: RolePackRecord | null;
  micros: readonly RoleRecord[];
  onClose(): void;
  onSaved(): void;
}

export function PackEditor({ merchantId, pack, micros, onClose, onSaved }: PackEditorProps) {
  // Held in state so that it stays as it was at opening, even if the parent passes a fresher pack:
  // changesSince needs the values the person began with. Spreading a null pack adds nothing, so a
  // new one starts with no name and no roles.
  const [opened] = useState({ ...pack, role_ids: pack?.items.map(({ id }) => id) ?? [] });
  const [name, setName] = useState(opened.name ?? '');
  const [description, setDescription] = useState(opened.description ?? '');
  const [ticked, setTicked] = useState<readonly string[]>(opened.role_ids);
  const [isSaving, setIsSaving] = useState(false);
  const attempt = useAttempt();

  const savePack = async () => {
    // A second press during a save would send the pack twice.
    if (!merchantId || isSaving) return;
    // Trimmed before the check, so a name of spaces counts as missing.
    const text = { name: name.trim(), description: description.trim() };
    if (!text.name) return showAlert('Name required', 'Give this pack a name so you can reuse it across stores.');
    if (ticked.length === 0) return showAlert('Select roles', 'Stack at least one micro-role into this pack.');
    setIsSaving(true);
    try {
      if (pack) {
        // A cleared description is sent as null when editing, which tells the server to empty it;
        // a new pack simply leaves the field out.
        const typed = { ...text, description: text.description || null, role_ids: ticked };
        await rolePackService.updatePack(merchantId, pack.id, changesSince(opened, typed));
      } else {
        const body = { name: text.name, ...(text.description && { description: text.description }) };
        await attempt((key) => rolePackService.createPack(merchantId, { ...body, role_ids: ticked }, key));
      }
      onSaved();
    } catch (error) {
      showAlert('Save failed', messageOr(error, 'Could not save pack'));
    } finally {
      // Runs after a failure too, otherwise the rows would stay disabled and another try would be
      // refused.
      setIsSaving(false);
    }
  };

  return (
    <Sheet
      visible
      scroll
      title={pack ? 'Edit pack' : 'New pack'}
      onClose={() => {
        // While a save is on its way the sheet ignores this close, so its outcome is still seen
        // here.
        if (!isSaving) onClose();
      }}
      footer={<SheetActions title="Save pack" loading={isSaving} onPress={() => void savePack()} onCancel={onClose} />}
    >
      <View style={styles.column}>
        <TextField label="Name" placeholder="e.g. Counter lead" value={name} onChangeText={setName} />
        <TextField label="Description (optional)" value={description} onChangeText={setDescription} />
        <SectionHeading level={3}>What it allows</SectionHeading>
        <View>
          {micros.map(({ id, display_name: label, role_key: key }) => (
            <CheckRow
              key={id}
              label={label || key}
              checked={ticked.includes(id)}
              disabled={isSaving}
              onChange={(isOn) => setTicked(isOn ? [...ticked, id] : ticked.filter((known) => known !== id))}
            />
          ))}
        </View>
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ column: { gap: 16 } });
