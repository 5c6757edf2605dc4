/*
 * Lists the messages sent to a department and opens one of them in a sheet with its recipients.
 * The list is read by the caller and handed in, while the full message is asked for here, once a
 * card is pressed. The pressed id is the only state: setting it mounts the sheet, which starts its
 * own reading, and clearing it takes the sheet away.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, type ServerData, useServerData } from '@/components/data';
import { Card, Sheet, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { usePlace } from '@/components/place';
import { smsSendTitle, smsStatusBadge } from '@/lib/customers/institution-settings';
import { formatStoreDateTime, parseStoreInstant } from '@/lib/dates/store-instant';
import { formatCount } from '@/lib/text/count';
import { type BuyerDepartment, readSmsSend, type SmsSend } from '@/services/customers/institution-desk';

interface SmsHistoryProps {
  department: BuyerDepartment;
  /**
   * The whole reading and not just its rows, so that Loaded can deal with waiting and failure as
   * well.
   */
  sends: ServerData<SmsSend[]>;
}

export function SmsHistory({ department, sends }: SmsHistoryProps) {
  // Holds an id and not the send itself, because the sheet reads the message again in full. Null
  // means that no sheet is mounted, so nothing is requested before a press.
  const [openId, setOpenId] = useState<string | null>(null);
  return (
    <>
      <Loaded from={sends} what="the messages">
        {(sent) =>
          sent.length === 0 ? (
            <Hint>Nothing has been sent yet.</Hint>
          ) : (
            <View style={styles.list}>
              {sent.map((send) => (
                <SendCard key={send.id} send={send} onPress={() => setOpenId(send.id)} />
              ))}
            </View>
          )
        }
      </Loaded>
      {openId ? <SendSheet department={department} sendId={openId} onClose={() => setOpenId(null)} /> : null}
    </>
  );
}

/** In the outlet's zone. */
function useSendTime({ created_at }: SmsSend): string {
  const { timezone } = usePlace();
  // A missing moment and one that can't be parsed both give "Unknown". The parse serves as a check
  // before the formatter gets the same text.
  return created_at && parseStoreInstant(created_at) ? formatStoreDateTime(created_at, timezone) : 'Unknown';
}

/**
 * The card carries its title and time in its accessibility label too, so it is announced as one
 * thing. A snapshot that is missing or blank is replaced by a fixed sentence.
 */
function SendCard({ send, onPress }: { send: SmsSend; onPress(): void }) {
  const time = useSendTime(send);
  const title = smsSendTitle(send.slot_key);
  return (
    <Card style={styles.card} accessibilityLabel={`${title}, ${time}`} onPress={onPress}>
      <View style={styles.line}>
        <View style={styles.grows}>
          <Label>{title}</Label>
          <Hint>{time}</Hint>
        </View>
        <StatusBadge {...smsStatusBadge(send.hubtel_status)} />
      </View>
      <Label variant="sm" weight="regular" numberOfLines={2}>
        {send.content_snapshot?.trim() || 'No message snapshot available.'}
      </Label>
      <Hint>
        {[
          `${formatCount(send.requested_count)} requested`,
          `${formatCount(send.submitted_count)} submitted`,
          `${formatCount(send.failed_count)} failed`,
        ].join(' · ')}
      </Hint>
    </Card>
  );
}

function SendSheet({ department, sendId, onClose }: { department: BuyerDepartment; sendId: string; onClose(): void }) {
  // The send id in the key gives each message its own reading. The department goes along because
  // the request takes both. Until the data is there, the title above is worked out from an
  // undefined slot key.
  const reading = useServerData(`sms-send:${sendId}`, () => readSmsSend(department, sendId));
  return (
    <Sheet visible scroll title={smsSendTitle(reading.data?.slot_key)} onClose={onClose}>
      <Loaded from={reading} what="the message">
        {(send) => (
          <View style={styles.list}>
            <Label weight="regular">{send.content_snapshot?.trim() || 'No message snapshot available.'}</Label>
            {send.recipients.map(({ id, name, phone, normalized_phone, status }) => (
              <View key={id} style={styles.line}>
                <View style={styles.grows}>
                  <Label>{name.trim() || 'Unnamed customer'}</Label>
                  <Hint>{phone || normalized_phone}</Hint>
                </View>
                <StatusBadge {...smsStatusBadge(status)} />
              </View>
            ))}
          </View>
        )}
      </Loaded>
    </Sheet>
  );
}

/**
 * The text column takes the free width and may shrink below its content, which keeps the badge
 * inside the line.
 */
const styles = StyleSheet.create({
  list: { gap: 12 },
  card: { gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  grows: { flex: 1, minWidth: 0 },
});
