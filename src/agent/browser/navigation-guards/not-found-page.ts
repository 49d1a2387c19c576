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
const longestNotice = 1500;
const heading = 300;

/** Whether a page only says that there is no such page. Some do so with a status that reports success. */
export function isNotFoundPage({ httpStatus, title, text }: { httpStatus: number; title: string; text: string }): boolean {
  const start = `${title}\n${text.slice(0, heading)}`;
  // Some apps are served whole with this status: what they show counts.
  if (httpStatus === 404 || httpStatus === 410) return text.length < heading || notFound.test(start);
  return text.length < longestNotice && pageNotFound.test(start);
}
