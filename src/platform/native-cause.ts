/** A native module puts the name of the failed call in front of what went wrong. This is the message without it. */
export function nativeCauseOf({ message }: Error): string {
  return message.split('Caused by: ').at(-1) ?? message;
}
