/** "Room A" may stand below each of two towns. */
export function nameInGroup(option: HTMLOptionElement): string {
  const group = option.closest("optgroup")?.label.trim();
  return [group, option.text.trim()].filter(Boolean).join(" › ");
}
