import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { agentWorldName } from "../../page-document.ts";

/** What a page writes in them is told by fetching one and not the other. */
const alphabets = ["0123456789", "abcdefghijklmnopqrstuvwxyz", "ABCDEFGHIJKLMNOPQRSTUVWXYZ"];
const fewestLetters = 10;
const longestWaitMs = 2000;

/** Whether a font is fetched for a few letters alone: that tells its site what stands in the page. `range`: "U+30-39, U+2C". */
export function isForFewLetters(range: string): boolean {
  const spans = range.split(",").map((part) => {
    const [from = 0, to = from] = part.trim().replace(/^U\+/i, "").split("-").map((code) => parseInt(code, 16));
    return [from, to] as const;
  });
  const isIn = (letter: string) => spans.some(([from, to]) => (letter.codePointAt(0) ?? 0) >= from && (letter.codePointAt(0) ?? 0) <= to);
  const parts = alphabets.map((alphabet) => [...alphabet].filter(isIn).length / alphabet.length);
  if (parts.some((part) => part > 0 && part < 1)) return true;
  let letters = 0;
  for (const [from, to] of spans) for (let code = from; code <= to && letters < fewestLetters; code++) if (/[\p{L}\p{N}]/u.test(String.fromCodePoint(code))) letters++;
  return letters > 0 && letters < fewestLetters;
}

/** Whether a frame fetches such a font now. */
export async function fetchesFontByLetter(session: DevToolsSession, frameId: string): Promise<boolean> {
  const read = async () => {
    const { executionContextId: contextId } = await session.send("Page.createIsolatedWorld", { frameId, worldName: agentWorldName });
    const expression = `Array.from(document.fonts).filter(({ status }) => status === "loading").map(({ unicodeRange }) => unicodeRange)`;
    const { result } = await session.send("Runtime.evaluate", { expression, contextId, returnByValue: true });
    return (result.value as string[]).some(isForFewLetters);
  };
  // A page that shows a dialog doesn't answer.
  return Promise.race([read().catch(() => false), sleep(longestWaitMs, false, { ref: false })]);
}
