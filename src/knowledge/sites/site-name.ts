import { escapePattern } from "#common/text/escape-pattern.ts";

const shortestName = 4;

/** Whether a text calls the site by its name alone: "teapot" for "app.getteapot.com". */
export function isSiteNamedIn(text: string, domain: string): boolean {
  const name = domain.toLowerCase().replace(/^(?:secure|app|www)\./, "").replace(/\.(?:com|org|net|io|co)$/, "").replace(/^get/, "");
  const words = text.toLowerCase();
  return name.length >= shortestName && words.includes(name) && new RegExp(`(?<!\\w)${escapePattern(name)}(?!\\w)`).test(words);
}
