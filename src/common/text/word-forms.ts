import { escapePattern } from "./escape-pattern.ts";

const patterns = new Map<string, RegExp>();
const mostPatterns = 2000;

/** Whether a text holds a word in any of its forms: "invoices" says "invoice", but "remove" doesn't say "move", nor "planet" "plan". */
export function saysWord(text: string, word: string): boolean {
  let pattern = patterns.get(word);
  if (!pattern) {
    if (patterns.size >= mostPatterns) patterns.clear();
    pattern = formsOf(word.toLowerCase());
    patterns.set(word, pattern);
  }
  return pattern.test(text);
}

function formsOf(word: string): RegExp {
  const singular = word.length > 3 && /[^siu]s$/.test(word) ? word.replace(/ies$/, "y").replace(/s$/, "") : word;
  const end = singular.at(-1) ?? "";
  const stem = escapePattern(/[ey]$/.test(singular) ? singular.slice(0, -1) : singular);
  const doubled = /[bdglmnprt]/.test(end) ? `${end}?` : "";
  const plural = /(?:[sxz]|[cs]h)$/.test(singular) ? "es" : "s";
  const endings = end === "e" ? "e[sdrn]?|ing|ions?" : end === "y" ? "y|ying|ie[sd]" : `(?:${plural}|en)?|${doubled}(?:ed|ing|er|ations?)`;
  return new RegExp(`(?<![\\p{L}\\p{N}])(?:${escapePattern(word)}|${stem}(?:${endings}))(?![\\p{L}\\p{N}])`, "iu");
}
