import { phrasePattern } from "#common/text/phrase-pattern.ts";

/** One view of an inspected app that has been captured. */
export interface CapturedReconView {
  slug: string;
  label: string;
  url: string;
  compactSummary: string;
}

/** What the views of accounting software are called elsewhere. */
const synonyms: [request: RegExp, names: string[]][] = [
  [phrasePattern("bank transactions?"), ["banking", "bank-transactions"]],
  [phrasePattern("integration transactions?"), ["app-transactions", "integration"]],
  [phrasePattern("receipts?"), ["receipt", "receipts"]],
  [phrasePattern("chart of accounts"), ["chart-of-accounts", "chartofaccounts", "accounts"]],
  [phrasePattern("recurring transactions?"), ["recurring", "scheduled"]],
  [phrasePattern("rules?"), ["rule", "rules", "bankrules"]],
  [phrasePattern("fixed assets?"), ["fixed-asset", "fixed-assets", "fixedassets"]],
  [phrasePattern("my accountant"), ["accountant"]],
  [phrasePattern("(?:intuit )?experts?"), ["experts", "expert", "live-bookkeeping", "specialist", "specialist-advisory"]],
];
const longestName = 200;
const emptyWords = new Set(["and", "the", "for"]);

/** Whether a view that the owner asked for is among those captured, under whatever name. */
export function isReconTargetCaptured(requestedView: string, captured: readonly CapturedReconView[]): boolean {
  const name = requestedView.slice(0, longestName);
  const requestedWords = wordsOf(name);
  const slug = requestedWords.join("-");
  if (!slug) return true;
  const words = requestedWords.filter((word) => word.length >= 3 && !emptyWords.has(word));
  const stems = words.map(stemOf);
  const otherNames = synonyms.flatMap(([request, others]) => (request.test(name) ? others : []));

  return captured.some((view) => {
    const key = [view.slug, viewSlugOf(view.label), viewSlugOf(view.url)].join(" ");
    const text = [view.label, view.url, view.compactSummary].join(" ").toLowerCase();
    if (key.includes(slug) || otherNames.some((other) => key.includes(other) || text.includes(other))) return true;
    // A request without a word of its own, such as "HR", would fit every view from here on.
    if (words.length === 0) return false;
    const stemsThere = new Set(wordsOf(text).map(stemOf));
    return key.includes(stems.join("-"))
      || words.every((word) => text.includes(word))
      || stems.every((stem) => stemsThere.has(stem));
  });
}

function viewSlugOf(text: string): string {
  return wordsOf(text).join("-");
}

function wordsOf(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
}

/** Leaves of a word what its singular and its plural have in common. */
function stemOf(word: string): string {
  return word.replace(/ies$/, "y").replace(/(?<![su])s$/, "").replace(/e$/, "");
}
