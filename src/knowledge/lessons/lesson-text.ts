import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { anonymizeLearnedText } from "../sites/learned-text.ts";
import { isNearbyHost } from "../sites/private-network-host.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { scrubLessonText } from "./lesson-distiller.ts";

/** The site that lessons are asked for; "*" for any, and for what only this network knows. */
export function normalizeLessonDomain(domain: string): string {
  const site = parseSiteUrl(/^https?:/i.test(domain) ? domain : `https://${domain.trim()}`).domain;
  return isNearbyHost(site) ? "*" : site;
}

/** Without secrets and persons, and without characters that nobody sees. */
export function cleanLessonText(text: string): string {
  const visible = text.replace(/(?!\n)[\p{Cc}\p{Cf}]/gu, " ");
  return anonymizeLearnedText(scrubLessonText(visible));
}

/** Whether a lesson gives orders where it should tell of a mistake. */
export function scanLessonForInjection(text: string): { blocked: boolean } {
  return { blocked: detectInjectionSignals(text).length > 0 };
}
