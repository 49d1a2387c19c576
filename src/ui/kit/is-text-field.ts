/** Where keys such as Escape and Ctrl+Z are for what is typed. */
export function isTextField(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches("input, textarea, [contenteditable]");
}
