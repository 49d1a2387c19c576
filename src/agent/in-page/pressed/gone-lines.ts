import type { PageWalk } from "../walk-page.ts";
import { isAboutWordless } from "../wordless.ts";

interface Shown {
  address: string;
  text: string;
}

const mostReadings = 8;
/** Where more have gone, the page shows something else now. */
const mostGone = 4;
const fewestLetters = 12;

/** What was read of this document since it was opened, the latest last, and each text once. */
let readings: Shown[] = [];

/** To be called with each reading of the document. What is only a name of buttons and fields says nothing by itself. */
export function noteShown({ parts, names }: Pick<PageWalk, "parts" | "names">): void {
  const [address, text] = [location.href, parts.filter((part, index) => typeof part === "string" && !names.includes(index)).join("\n")];
  readings = [...readings.filter((known) => known.address !== address || known.text !== text), { address, text }].slice(-mostReadings);
}

/** What the page has said for a while, though all else there is as it was: many a notice stands for two seconds. */
export function goneLines(): string[] {
  const now = lettersOf(document.body?.innerText ?? "");
  const isGone = (line: string) => lettersOf(line).length >= fewestLetters && !now.includes(lettersOf(line)) && !isAboutWordless(line.trim());
  const gone = readings.filter(({ address }) => address === location.href).flatMap(({ text }) => {
    const lines = text.split("\n").filter((line) => line.trim());
    const left = lines.filter(isGone);
    return left.length <= Math.min(mostGone, lines.length / 2) ? left : [];
  });
  return [...new Set(gone.map((line) => line.trim()))];
}

/** Clocks and counts go on by themselves. */
function lettersOf(text: string): string {
  return text.replace(/[^\p{L}]+/gu, "").toLowerCase();
}
