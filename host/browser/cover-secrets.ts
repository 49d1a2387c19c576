import type { DevToolsSession } from "./page-session.ts";

/** Gives a text with the secrets in it replaced. They never reach the page, which may belong to anybody. */
export type HideSecrets = (text: string) => string;

interface Words {
  backendNodeId: number;
  text: string;
}

/** A secret that stands in several elements, as highlighted code does, isn't longer. */
const longestSplit = 500;
const objectGroup = "covered-secrets";

/** Runs with a text or a field as `this`. */
const cover = `function () {
  const element = this.nodeType === Node.TEXT_NODE ? this.parentElement ?? this.getRootNode().host : this;
  const { style } = element;
  const before = [style.getPropertyValue("-webkit-text-security"), style.getPropertyPriority("-webkit-text-security")];
  style.setProperty("-webkit-text-security", "disc", "important");
  return () => style.setProperty("-webkit-text-security", ...before);
}`;

/** Has a document draw dots in place of secrets. Gives back what uncovers each of them. */
export async function coverSecrets(session: DevToolsSession, hide: HideSecrets): Promise<(() => Promise<unknown>)[]> {
  const found = findSecrets(await readWords(session), hide);
  const covered: (() => Promise<unknown>)[] = [];
  // One after the other: an element with two of them has to be uncovered in the opposite order.
  for (const backendNodeId of found) {
    try {
      const { object } = await session.send("DOM.resolveNode", { backendNodeId, objectGroup });
      const { objectId = "" } = object;
      const { result } = await session.send("Runtime.callFunctionOn", { objectId, functionDeclaration: cover, objectGroup });
      covered.unshift(() => session.send("Runtime.callFunctionOn", { objectId: result.objectId ?? "", functionDeclaration: "function () { this(); }" }));
    } catch {
      // The page has taken it away meanwhile.
    }
  }
  return covered;
}

async function readWords(session: DevToolsSession): Promise<Words[]> {
  const { documents, strings } = await session.send("DOMSnapshot.captureSnapshot", { computedStyles: [] });
  return documents.flatMap(({ nodes }) => {
    const { backendNodeId = [], nodeType = [], nodeValue = [], parentIndex = [], nodeName = [], inputValue, textValue } = nodes;
    const at = (place: number | undefined) => strings[place ?? -1] ?? "";
    const isCode = (index: number) => /^(?:script|style|noscript|template|title)$/i.test(at(nodeName[parentIndex[index] ?? -1]));
    const texts = nodeType.flatMap((type, index) => (type === 3 && !isCode(index) ? [{ index, text: at(nodeValue[index]) }] : []));
    const values = [inputValue, textValue].flatMap((list) => list?.index.map((index, place) => ({ index, text: at(list.value[place]) })) ?? []);
    return [...texts, ...values].map(({ index, text }) => ({ backendNodeId: backendNodeId[index] ?? 0, text }));
  });
}

/** Most texts hold none, and are looked through together. */
export function findSecrets(words: readonly Words[], hide: HideSecrets): number[] {
  const found = new Set<number>();
  const textOf = (start: number, end: number) => words.slice(start, end).map(({ text }, index) => (found.has(start + index) ? "\n" : text)).join("");
  const holdsSecret = (start: number, end: number) => {
    const text = `\n${textOf(start, end)}`;
    return hide(text) !== text;
  };
  const search = (start: number, end: number) => {
    if (start >= end || !holdsSecret(start, end)) return;
    if (end - start === 1) return void found.add(start);
    const middle = (start + end) >> 1;
    search(start, middle);
    search(middle, end);
    // What is left lies across the middle.
    let [first, last] = [middle, middle];
    while (first > start && textOf(first, middle).length < longestSplit) first -= 1;
    while (last < end && textOf(middle, last).length < longestSplit) last += 1;
    if (!holdsSecret(first, last)) return;
    while (holdsSecret(first + 1, last)) first += 1;
    while (holdsSecret(first, last - 1)) last -= 1;
    for (let index = first; index < last; index += 1) found.add(index);
  };
  search(0, words.length);
  return [...found].map((index) => words[index]?.backendNodeId ?? 0);
}
