/*
 * Frames its children in a card under a heading, with the same gap of 12 between the heading and
 * what follows.
 */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Card } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';

export function SectionCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>{title}</SectionHeading>
      {children}
    </Card>
  );
}

const styles = StyleSheet.create({ card: { gap: 12 } });
