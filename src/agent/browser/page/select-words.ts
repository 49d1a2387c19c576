/** Runs in the page: selects a piece of what the focused field holds, so that the next text takes its place. Answers how often it stands there; only a single one is selected. */
export function selectWords(words: string): number {
  const focusedIn = (root: DocumentOrShadowRoot): Element | null => {
    const focused = root.activeElement;
    return (focused?.shadowRoot && focusedIn(focused.shadowRoot)) || focused;
  };
  const field = focusedIn(document);
  // A code editor takes its keys in a field that nobody sees, and goes by a selection of its own.
  const { width = 0, height = 0 } = field?.getBoundingClientRect() ?? {};
  if (!field || width < 3 || height < 3 || getComputedStyle(field).opacity === "0") return 0;
  // The model reads each space and line break as one space.
  const pattern = new RegExp(words.trim().split(/\s+/).map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")).join("[\\s\\u200B\\uFEFF]+"), "g");
  const placesIn = (text: string) => (words.trim() ? [...text.matchAll(pattern)].map(({ index, 0: { length } }) => [index, index + length] as const) : []);
  if (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement) {
    const places = placesIn(field.value);
    if (places[0] && places.length === 1) field.setSelectionRange(...places[0]);
    return places.length;
  }
  if (!(field instanceof HTMLElement) || !field.isContentEditable) return 0;
  const texts = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  const nodes: { node: Text; from: number }[] = [];
  let text = "";
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    nodes.push({ node, from: text.length });
    text += node.data;
  }
  const places = placesIn(text);
  const [place] = places;
  if (!place || places.length > 1) return places.length;
  const [start, end] = place;
  const first = nodes.findLast(({ from }) => from <= start);
  const last = nodes.findLast(({ from }) => from < end);
  if (!first || !last) return 0;
  const range = document.createRange();
  range.setStart(first.node, start - first.from);
  range.setEnd(last.node, end - last.from);
  const selection = (field.getRootNode() as Document & { getSelection?: () => Selection | null }).getSelection?.() ?? getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
  return 1;
}
