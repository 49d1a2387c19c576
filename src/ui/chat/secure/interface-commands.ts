// Not built yet.

/** True when the text was a command to the studio itself, which is not for the model. */
export function handleInterfaceCommand(_text: string): boolean {
  return false;
}
