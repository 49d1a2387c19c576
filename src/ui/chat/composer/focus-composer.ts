export const composerFieldId = "composer-field";

/** With a finger for a pointer, the focus in a text field brings up a keyboard that covers half the screen. */
export function hasKeyboardOnScreen(): boolean {
  return matchMedia("(pointer: coarse)").matches;
}

/** So that the owner can write on at once where what he pressed has gone from the screen. */
export function focusComposer(): void {
  if (hasKeyboardOnScreen()) return;
  const field = document.getElementById(composerFieldId);
  field?.focus();
  // What covers it may be gone with the next frame.
  if (field?.closest("[inert]")) requestAnimationFrame(() => field.focus());
}
