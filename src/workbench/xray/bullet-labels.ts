import { phrasePattern } from "#common/text/phrase-pattern.ts";

interface Candidate {
  label: string;
  line: number;
  isBullet: boolean;
}

const mostLabels = 16;
/** Also as other programs write it, with a box to tick, or in bold. */
const bullet = /^(?:[-*•+–—·▪◦‣]|\d+[.)])\s+(?:\[[ x]\]\s+)?/i;
const bold = /^\*\*(.+)\*\*$/;
/** Short lines in which the owner speaks to the model, instead of naming something. */
const speech = phrasePattern(
  "please", "thanks?", "hi", "hey", "hello", "ok", "okay", "yes", "no", "and", "also", "then", "now", "these", "those", "here",
  "I", "we", "you", "it", "let's", "do", "don't",
  "(?:make|build|create|add|use|open|check|inspect|look at|go to) (?:me|an?|the|it|this|these|every|each|all)",
);

/** The names in a list that the owner typed, with bullets or on lines of their own: "Bank rules", "Receipts". */
export function extractShortBulletLabels(text: string): string[] {
  const candidates = findCandidates(text.replace(/\r\n?/g, "\n").split("\n"));
  const isNear = (one: Candidate, other: Candidate | undefined) => other !== undefined && Math.abs(one.line - other.line) <= 2;
  const labels = new Map<string, string>();
  for (const [index, candidate] of candidates.entries()) {
    const { label, isBullet } = candidate;
    const isInList = isBullet || isNear(candidate, candidates[index - 1]) || isNear(candidate, candidates[index + 1]);
    if (isInList && !labels.has(label.toLowerCase())) labels.set(label.toLowerCase(), label);
  }
  return [...labels.values()].slice(0, mostLabels);
}

function findCandidates(lines: readonly string[]): Candidate[] {
  const candidates: Candidate[] = [];
  for (const [line, written] of lines.entries()) {
    const text = written.trim();
    const content = text.replace(bullet, "");
    const isBullet = content !== text;
    const label = content.replace(bold, "$1");
    if (isLabel(label) && (isBullet || speech.exec(label)?.index !== 0)) candidates.push({ label, line, isBullet });
  }
  return candidates;
}

function isLabel(text: string): boolean {
  return text.length >= 3
    && text.length <= 38
    && /^[\p{L}\p{N}]/u.test(text)
    && !/[.!?;:]$|:\/\/|[{}<>[\]=]/.test(text)
    && text.split(/\s+/).length <= 4;
}
