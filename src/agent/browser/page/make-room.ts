import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/**
 * Runs in the page, with the cursor in a field: selects what a new text takes the place of, where that isn't all of it. An
 * answer goes where the page has left room for it, beside the mail that is quoted and the signature. What `isAdded` goes to
 * the end. False when the text replaces what stands there as a whole.
 */
export function makeRoom(isAdded: boolean): boolean {
  const world = globalThis as PageWorld;
  const focusedIn = (root: DocumentOrShadowRoot): Element | null => {
    const focused = root.activeElement;
    return (focused?.shadowRoot && focusedIn(focused.shadowRoot)) || focused;
  };
  const field = focusedIn(document);
  // Ctrl+A in an empty part of an editor selects all the others.
  const isEmpty = (field as HTMLTextAreaElement | null)?.value === ""
    || ((field as HTMLElement | null)?.isContentEditable && !/[^\s\u200B\uFEFF]/.test(field?.textContent ?? "") && !field?.querySelector("img, hr, table"));
  if (isEmpty) return true;
  /** "-- " begins a signature; other lines of the kind are "--- Forwarded message ---". */
  const isMark = (line: string) => /^-- ?$|^(?:-{3,}|_{3,}) ?\p{L}.*[-_]{3,}$/u.test(line);
  /** As in "On 4 May, Ana wrote:". */
  const isIntroduction = (line = "") => /[\d@].*:$/.test(line.trim());

  const makeRoomInText = (area: HTMLTextAreaElement) => {
    const { value } = area;
    const known = (world.daravorKeptText ??= new WeakMap()).get(area);
    const isKept = known && value.startsWith(known.above) && value.endsWith(known.below) && value.length >= known.above.length + known.below.length;
    const findKept = () => {
      const lines = value.split("\n");
      const firstFull = lines.findIndex((line) => line.trim());
      const lastFull = lines.findLastIndex((line) => line.trim());
      const isMail = lines.some((line) => isMark(line)) || lines[lastFull]?.startsWith(">");
      if (!isMail) return null;
      if (firstFull > 0) return { above: "", below: value };
      if (lastFull < lines.length - 1) return { above: value, below: "" };
      const first = lines.findIndex((line, index) => isMark(line) || line.startsWith(">") || (isIntroduction(line) && lines[index + 1]?.startsWith(">")));
      // Without any room, the answer gets a line of its own.
      return { above: "", below: first > 0 ? `\n${lines.slice(first).join("\n")}` : `\n\n${value}` };
    };
    const kept = isKept ? known : findKept();
    if (!kept) return null;
    world.daravorKeptText.set(area, kept);
    if (!value.endsWith(kept.below)) {
      area.setRangeText("\n\n", 0, 0, "start");
      area.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertLineBreak" }));
    }
    return [kept.above.length, area.value.length - kept.below.length] as const;
  };

  const marks = "blockquote[type=cite], .gmail_quote, .gmail_signature, .moz-cite-prefix, .moz-signature, .moz-forward-container, [id*=RplyFwd], [id*=reply-intro], [id*=signature i], [id$=_sig]";
  const makeRoomAmongNodes = (editor: Element) => {
    let holder = editor;
    while (holder.childNodes.length === 1 && holder.firstElementChild?.localName === "div") holder = holder.firstElementChild;
    const nodes = [...holder.childNodes].filter((node) => node.nodeType === Node.ELEMENT_NODE || /\S/.test(node.textContent ?? ""));
    const textOf = (node: Node | undefined) => (node?.textContent ?? "").replace(/[\s\u200B\uFEFF]+/g, " ").trim();
    const isFull = (node: ChildNode) => textOf(node) !== "" || (node as Element).matches?.("hr, img, table, :has(hr, img, table)");
    const known = (world.daravorKeptNodes ??= new WeakMap()).get(editor);
    const isKept = known && [known.above, known.below].every((node) => node === null || node.parentNode === holder);
    const findKept = () => {
      const firstFull = nodes.findIndex(isFull);
      const lastFull = nodes.findLastIndex(isFull);
      const isQuote = (node: ChildNode | undefined) => (node as Element | undefined)?.localName === "blockquote";
      const isPartOfMail = (node: ChildNode) => {
        return (node as Element).matches?.(`${marks}, :has(${marks})`) || isMark(textOf(node)) || (node as HTMLElement).innerText?.split("\n").some(isMark);
      };
      const firstPart = nodes.findIndex(isPartOfMail);
      const isRoomy = firstFull > 0 || lastFull < nodes.length - 1 || firstFull === lastFull;
      const isAnswer = isQuote(nodes[lastFull]) && (isRoomy || isIntroduction(textOf(nodes[lastFull - 1])));
      if (firstPart === -1 && !isAnswer) return null;
      if (firstFull > 0) return { above: null, below: nodes[firstFull] ?? null };
      if (lastFull < nodes.length - 1) return { above: nodes[lastFull] ?? null, below: null };
      const part = firstPart === -1 ? lastFull : firstPart;
      return { above: null, below: nodes[isIntroduction(textOf(nodes[part - 1])) ? part - 1 : part] ?? null };
    };
    const kept = isKept ? known : findKept();
    if (!kept) return null;
    world.daravorKeptNodes.set(editor, kept);
    const isFirst = kept.below !== null && kept.below === nodes[0];
    if (isFirst) {
      const line = document.createElement("div");
      line.append(document.createElement("br"));
      kept.below?.before(line);
    }
    const range = document.createRange();
    range.selectNodeContents(holder);
    if (kept.above) range.setStartAfter(kept.above);
    if (kept.below) range.setEndBefore(kept.below);
    const between = [...holder.childNodes].filter((node) => range.intersectsNode(node) && node !== kept.above && node !== kept.below);
    const own = between.filter(isFull);
    // Of several empty lines, the first is for the answer.
    const [first, last] = own.length > 0 ? [own[0], own.at(-1)] : [between[0], between[0]];
    // Within its first and last line: what lies around them would be joined with the text otherwise.
    if (first?.nodeType === Node.ELEMENT_NODE && (first as Element).localName !== "br") range.setStart(first, 0);
    if (last?.nodeType === Node.ELEMENT_NODE && (last as Element).localName !== "br") range.setEnd(last, last.childNodes.length);
    else if (last?.nodeName === "BR") range.setEndBefore(last);
    if (own.length === 0) range.collapse(true);
    return range;
  };

  if (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement) {
    const range = field instanceof HTMLTextAreaElement ? makeRoomInText(field) : null;
    const [start, end] = range ?? [field.value.length, field.value.length];
    if (!range && !isAdded) return false;
    // Fields such as those for e-mail addresses have no place that a script could choose.
    if (field.selectionStart !== null) field.setSelectionRange(isAdded ? end : start, end);
    return true;
  }
  if (!(field instanceof HTMLElement) || !field.isContentEditable) return false;
  const range = makeRoomAmongNodes(field);
  if (!range && !isAdded) return false;
  const chosen = range ?? document.createRange();
  if (!range) chosen.selectNodeContents(field.lastElementChild ?? field);
  if (isAdded) chosen.collapse(false);
  const selection = (field.getRootNode() as Document & { getSelection?: () => Selection | null }).getSelection?.() ?? getSelection();
  selection?.removeAllRanges();
  selection?.addRange(chosen);
  return true;
}
