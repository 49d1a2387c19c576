/** The entries of the list of conversations, as they stand in the document. */
export function entriesOf(list: HTMLElement | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>("[data-chat]") ?? [])];
}

/** The chat whose entry the element belongs to, or "". */
export function chatAt(target: EventTarget): string {
  const item = target instanceof Element ? target.closest("li") : null;
  return item?.querySelector<HTMLElement>("[data-chat]")?.dataset["chat"] ?? "";
}

export function entryOf(list: HTMLElement | null, sessionId: string): HTMLElement | undefined {
  return entriesOf(list).find(({ dataset }) => dataset["chat"] === sessionId);
}

/** The chat to which the key leads from another one. */
export function chatFrom(id: string, key: string, ids: readonly string[]): string | undefined {
  const index = ids.indexOf(id);
  const targets: Partial<Record<string, number>> = {
    ArrowDown: index + 1,
    ArrowUp: index - 1,
    PageDown: Math.min(index + 10, ids.length - 1),
    PageUp: Math.max(index - 10, 0),
    Home: 0,
    End: ids.length - 1,
  };
  const target = targets[key];
  return target === undefined ? undefined : (ids[target] ?? id);
}
