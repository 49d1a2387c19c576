import { phrasePattern } from "#common/text/phrase-pattern.ts";

const inOtherLanguages = [
  "seite (?:wurde |konnte )?(?:leider )?nicht gefunden", "seite (?:existiert nicht|gibt es nicht)", "page (?:introuvable|non trouvée)", "page n'existe (?:pas|plus)",
  "página (?:no|não) (?:encontrada|existe)", "no (?:se )?encontramos la página", "pagina non (?:è stata )?trovata", "pagina niet gevonden",
];
const notFound = phrasePattern(
  ...inOtherLanguages,
  "(?:http |error |status )?404", "not found", "(?:page|site) (?:you .{0,40})?(?:doesn't|does not|no longer) exists?",
  "(?:can't|couldn't|cannot|could not) find (?:the|this|that|your) page", "page could not be found",
);
const pageNotFound = phrasePattern(
  ...inOtherLanguages,
  "404 ?[:|·–—-]? ?(?:error|page|not found|this page)", "error 404", "page (?:was |could )?not (?:be )?found",
  "(?:this|the|that) page (?:you .{0,40})?(?:doesn't|does not|no longer) exists?",
);
const heading = 300;
/** What such a page says besides: an excuse, and where to go on. */
const [longestRest, longestExcuse] = [200, 20];

export interface ReadPage {
  httpStatus: number;
  title: string;
  text: string;
  /** What can be used there. */
  elements?: Iterable<{ tagName: string; label: string }>;
  /** Another page has led there, or the owner has named it. */
  isKnown?: boolean;
}

/** Whether a page only says that there is no such page. Some do so with a status that reports success. */
export function isNotFoundPage(page: ReadPage): boolean {
  const { httpStatus, title, text, isKnown = false } = page;
  // Some apps are served whole with this status: what they show counts.
  if (httpStatus === 404 || httpStatus === 410) return text.length < heading || notFound.test(`${title}\n${text.slice(0, heading)}`);
  return saysNothingElse(page, isKnown ? 0 : longestRest);
}

/** The same words may be what somebody has written, as in a letter or a ticket. */
function saysNothingElse({ title, text, elements = [] }: ReadPage, most: number): boolean {
  const shown = [...elements];
  // One to search with.
  const fields = shown.filter(({ tagName }) => /^(?:input|textarea|select)$/i.test(tagName));
  if (fields.length > 1 || fields.some(({ tagName }) => !/^input$/i.test(tagName))) return false;
  const names = new Set(shown.map(({ label }) => label));
  const lines = text.split("\n").filter((line) => !names.has(line.trim()));
  // The site's own name stands in both.
  const rest = lines.filter((line) => !isNotice(line) && !title.includes(line.trim())).join(" ");
  return rest.length <= most && [title, ...lines].some(isNotice);
}

function isNotice(line: string): boolean {
  return line.length < heading && pageNotFound.test(line) && line.replace(pageNotFound, "").length <= longestExcuse;
}
