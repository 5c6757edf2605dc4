/*
 * Lets somebody work a simulated phone from a terminal, one line at a time. A line is split into a
 * command and its text, the command acts on the person, on their hands or on the phone itself, and
 * the answer is what can then be read on the screen. The table of commands is built anew for each
 * line; this loses nothing, because the state lives in the person and the phone.
 */
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { createMemoryDriver } from '@/db/driver/node';
import type { Phone } from './device';
import type { Person } from './person';

export const HELP = `  tap TEXT           presses what is called so, or as /a pattern/ says
  type FIELD=TEXT    types, and "submit FIELD" presses Enter
  sign PHONE=CODE    signs in
  scan CODE          as a scanner does: it types, and presses Enter
  camera CODE        a barcode before the camera
  back, away, here   the button; another application in front, and this one again
  kill, open         ends the process without a warning, and starts it
  offline, online    the phone's network; the server is "down" and "up"
  link ADDRESS       opens an address of the application, as /customers
  photo, document    FILE: what the person photographs or picks next
  screen, tree       what can be read, and the views behind it
  papers, sql QUERY  what was printed but on the network printer or shared; what the phone's database holds`;

/** A copy of the database as it lies there: the application has the file to itself. */
async function query({ databases }: Phone, sql: string): Promise<string> {
  // Works on a driver of its own that is filled with the phone's files, so a query that writes
  // changes nothing for the application. Files are known there by their bare names, without the
  // directories of the phone.
  const driver = createMemoryDriver();
  driver.replaceFiles(new Map([...databases].map(([path, file]) => [basename(path), file])));
  const name = [...databases.keys()].find((path) => path.endsWith('pos.db')) ?? '';
  const database = await driver.open(basename(name));
  const rows = await database.getAllAsync(sql);
  await database.closeAsync();
  return rows.map((row) => JSON.stringify(row)).join('\n');
}

/** What somebody at a terminal does with a phone, by the first word of a line. */
export function createCommands(person: Person): Record<string, (text: string) => unknown> {
  const { phone } = person;
  // Splits at the first equals sign, so the value may contain others: "Note=a=b" gives "Note" and
  // "a=b".
  const halves = (text: string): [string, string] => {
    const at = text.indexOf('=');
    return [text.slice(0, at), text.slice(at + 1)];
  };
  // The flag has to change before the application is told, so that it finds the new state when it
  // reacts.
  const turnNetwork = (isOnline: boolean) => {
    phone.isOnline = isOnline;
    person.hands.tellConnection();
  };
  return {
    // Has nothing to do, as obey adds the screen to the answer anyway.
    screen() {},
    tap: (text) => person.tap(text, 10),
    type: (text) => person.type(...halves(text)),
    submit: (field) => person.hands.submit(field),
    sign(text) {
      const [mobile, passcode] = halves(text);
      return person.signIn({ phone: mobile, passcode });
    },
    scan: (code) => person.hands.scan(code),
    back: () => person.back(),
    away: () => person.hands.leave(),
    here: () => person.hands.comeBack(),
    kill: () => person.kill(),
    open: () => person.open(),
    offline: () => turnNetwork(false),
    online: () => turnNetwork(true),
    // Unlike offline, this tells the application nothing: it has to find out from its own
    // requests.
    down() {
      phone.isServerUp = false;
    },
    up() {
      phone.isServerUp = true;
    },
    link: (address) => person.follow(address),
    photo(file) {
      phone.photo = file;
    },
    document(file) {
      phone.document = file;
    },
    camera: (code) => person.hands.showToCamera(code),
    tree: () => person.hands.tree().join('\n'),
    papers: () => phone.papers.map(({ name, text }) => `${name}\n${text}`).join('\n\n'),
    sql: (text) => query(phone, text),
  };
}

/** Carries out a line, and gives its answer with the screen that is there a moment later. */
export async function obey(person: Person, line: string): Promise<string> {
  // The first word is the command, and the rest after one space is its text: "tap Go back" gives
  // "tap" and "Go back". An empty line finds no command and is answered with the help.
  const [, name = '', text = ''] = /^(\S+) ?(.*)$/.exec(line) ?? [];
  const command = createCommands(person)[name];
  if (!command) return HELP;
  const answer = await command(text);
  // Returns before the screen is read, as the process that would show it has ended.
  if (name === 'kill') return 'killed';
  await wait(1000);
  // A command without an answer adds an empty list, which flat removes. The three named here bring
  // their own output and go without the screen.
  return [answer ?? [], ['tree', 'papers', 'sql'].includes(name) ? [] : person.screen()].flat().join('\n');
}
