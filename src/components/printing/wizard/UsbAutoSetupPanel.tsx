/*
 * Shows the state of the USB setup and passes the person's presses on to it. The steps themselves
 * live in a store created for this panel, so what is drawn follows from its present phase.
 * Detection leads to a list of ports or to help; choosing a port leads to test pages, tried
 * setting by setting until the person confirms one. The confirmed printer then goes to the wizard.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Banner, Button } from '@/components/kit';
import type { PrinterRecord } from '@/lib/printing/printer';
import { getUsbTestConfigs } from '@/lib/printing/usb';
import { Hint, Label, layout } from '../parts';
import { Choice } from './Choice';
import { CopyPrinterSupportDetailsButton } from './CopyPrinterSupportDetailsButton';
import { createUsbSetup, OWN_SETTINGS } from './usb-setup';
import { Working } from './Working';

export function UsbAutoSetupPanel({
  onDone,
  onBack,
}: {
  onDone: (printer: PrinterRecord) => void;
  onBack: () => void;
}) {
  // The function is passed, not called, so React creates one setup on mounting and keeps it across
  // renders.
  const [setup] = useState(createUsbSetup);
  const { now, found } = useStore(setup.store);
  // Detection starts by itself on opening. The setup is abandoned when the panel goes away, also
  // after a success, since the wizard then moves on to the questions.
  useEffect(() => {
    void setup.detect();
    return setup.abandon;
  }, [setup]);

  // A state with a line is one of work in progress; past this point the others remain, which may
  // carry an error.
  if ('line' in now) return <Working>{now.line}</Working>;
  const failure = now.error ? <Banner tone="danger">{now.error}</Banner> : null;

  if (now.phase === 'testing') {
    const { printer, configIndex, source } = now;
    if (now.isPrinting) return <Working>Printing a test page…</Working>;
    // The index counts from zero, so with four settings index 0 reads "Setting 1 of 4". "No" asks
    // for the index after the present one, from the same source, whose list gives the labels. The
    // printer's own earlier settings have a marker instead of a place in that list, hence the
    // separate text.
    const configs = getUsbTestConfigs(source);
    return (
      <View style={layout.stack}>
        <Label>Did a readable test page come out?</Label>
        <Hint>
          {configIndex === OWN_SETTINGS
            ? 'As this printer was set up before'
            : `Setting ${configIndex + 1} of ${configs.length}: ${configs[configIndex]?.label}`}
        </Hint>
        {failure}
        <Button title="Yes, it printed" onPress={() => onDone(printer)} />
        <Button
          variant="secondary"
          title="No, try the next setting"
          onPress={() => setup.test(printer, configIndex + 1, source)}
        />
        <Button variant="ghost" title="Choose another printer" onPress={setup.chooseAnother} />
        <CopyPrinterSupportDetailsButton variant="compact" />
      </View>
    );
  }

  // Ports come before print queues, and outside the ports phase the list is empty. An empty list
  // also makes the browser's own picker the primary button and brings up the numbered help steps.
  const choices = found && now.phase === 'ports' ? [...found.candidates, ...found.selectableQueues] : [];
  return (
    <View style={layout.stack}>
      <Label>{found?.statusLine}</Label>
      {failure}
      {choices.map((candidate) => (
        <Choice
          key={candidate.portId ?? candidate.id}
          icon="print-outline"
          label={candidate.label}
          description={candidate.detail}
          onPress={() => setup.connect(candidate)}
        />
      ))}
      {found?.webSerialSupported ? (
        <Button
          variant={choices.length ? 'secondary' : 'primary'}
          title="Choose from list"
          onPress={() => setup.pick()}
        />
      ) : null}
      {choices.length ? null : found?.helpSteps.map((step, index) => <Hint key={step}>{`${index + 1}. ${step}`}</Hint>)}
      <View style={layout.row}>
        <Button variant="secondary" title="Back" style={layout.grow} onPress={onBack} />
        <Button variant="secondary" title="Search again" style={layout.grow} onPress={setup.detect} />
      </View>
      <CopyPrinterSupportDetailsButton variant={now.phase === 'help' ? 'card' : 'compact'} />
    </View>
  );
}
