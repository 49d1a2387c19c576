/*
 * Finds the place for a new text in an editor that also holds quoted mail or a signature. The
 * first call judges by the top-level nodes which neighbour has to stay, and remembers it for that
 * editor. Later calls go by the remembered node, so that a second text replaces the first one
 * instead of being judged anew. The range then covers what stands between the neighbours, or is a
 * mere cursor where that is empty.
 */
import { isIntroduction, isMark } from "./mail-marks.ts";

/** What stands above and below the place of a new text. */
interface KeptNodes {
  /**
   * Null on either side means that the place reaches to that end of the holder.
   */
  above: ChildNode | null;
  below: ChildNode | null;
}

const keptNodes = new WeakMap<Element, KeptNodes>();
const marks = "blockquote[type=cite], .gmail_quote, .gmail_signature, .moz-cite-prefix, .moz-signature, .moz-forward-container, [id*=RplyFwd], [id*=reply-intro], [id*=signature i], [id$=_sig]";

/** The range of an editor between the parts of a mail; null where nothing of it is to be kept. */
export function makeRoomAmongNodes(editor: Element): Range | null {
  let holder = editor;
  // Goes down through lone wrapping divs to the element whose children are the lines.
  while (holder.childNodes.length === 1 && holder.firstElementChild?.localName === "div") holder = holder.firstElementChild;
  const nodes = [...holder.childNodes].filter((node) => node.nodeType === Node.ELEMENT_NODE || /\S/.test(node.textContent ?? ""));
  const known = keptNodes.get(editor);
  // An editor that has rebuilt its content leaves the remembered nodes without this parent; then
  // they are looked for again.
  const isKept = known && [known.above, known.below].every((node) => node === null || node.parentNode === holder);
  const kept = isKept ? known : findKept(nodes);
  if (!kept) return null;
  keptNodes.set(editor, kept);
  // Nothing stands above the kept part, so an empty line is made for the text. Once an answer is
  // there, it is the first node, and no further line is added.
  if (kept.below !== null && kept.below === nodes[0]) {
    const line = document.createElement("div");
    line.append(document.createElement("br"));
    kept.below.before(line);
  }
  return rangeBetween(holder, kept);
}

function findKept(nodes: readonly ChildNode[]): KeptNodes | null {
  const firstFull = nodes.findIndex(isFull);
  const lastFull = nodes.findLastIndex(isFull);
  const firstPart = nodes.findIndex(isPartOfMail);
  const isRoomy = firstFull > 0 || lastFull < nodes.length - 1 || firstFull === lastFull;
  // A quotation at the end may belong to the text itself. It counts as answered mail only with an
  // empty line at either end, with nothing else beside it, or after a line such as "On 4 May, Ana
  // wrote:".
  const isAnswer = (nodes[lastFull] as Element | undefined)?.localName === "blockquote" && (isRoomy || isIntroduction(textOf(nodes[lastFull - 1])));
  if (firstPart === -1 && !isAnswer) return null;
  // With an empty line, an introduction and a quote, `firstFull` is 1: the introduction and all
  // after it stay, and the empty line is free.
  if (firstFull > 0) return { above: null, below: nodes[firstFull] ?? null };
  if (lastFull < nodes.length - 1) return { above: nodes[lastFull] ?? null, below: null };
  const part = firstPart === -1 ? lastFull : firstPart;
  // The introduction stays with its quote: if the quote is node 2 and the introduction node 1,
  // only node 0 is replaced.
  return { above: null, below: nodes[isIntroduction(textOf(nodes[part - 1])) ? part - 1 : part] ?? null };
}

function rangeBetween(holder: Element, { above, below }: KeptNodes): Range {
  const range = document.createRange();
  range.selectNodeContents(holder);
  if (above) range.setStartAfter(above);
  if (below) range.setEndBefore(below);
  const between = [...holder.childNodes].filter((node) => range.intersectsNode(node) && node !== above && node !== below);
  const own = between.filter(isFull);
  // Of several empty lines, the first is for the answer.
  const [first, last] = own.length > 0 ? [own[0], own.at(-1)] : [between[0], between[0]];
  // Within its first and last line: what lies around them would be joined with the text otherwise.
  if (first?.nodeType === Node.ELEMENT_NODE && (first as Element).localName !== "br") range.setStart(first, 0);
  if (last?.nodeType === Node.ELEMENT_NODE && (last as Element).localName !== "br") range.setEnd(last, last.childNodes.length);
  else if (last?.nodeName === "BR") range.setEndBefore(last);
  // Without text of its own, the range shrinks to a cursor at the start of the first empty line,
  // and the other empty lines stay.
  if (own.length === 0) range.collapse(true);
  return range;
}

function textOf(node: Node | undefined): string {
  return (node?.textContent ?? "").replace(/[\s\u200B\uFEFF]+/g, " ").trim();
}

function isFull(node: ChildNode): boolean {
  return textOf(node) !== "" || (node instanceof Element && node.matches("hr, img, table, :has(hr, img, table)"));
}

/**
 * `textOf` joins all lines into one, so a mark inside a larger node is looked for line by line in
 * `innerText`.
 */
function isPartOfMail(node: ChildNode): boolean {
  if (isMark(textOf(node))) return true;
  return node instanceof Element && (node.matches(`${marks}, :has(${marks})`) || ((node as HTMLElement).innerText ?? "").split("\n").some(isMark));
}
