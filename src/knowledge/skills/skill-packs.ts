import { z } from "zod";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { builtInSkillPacks } from "./built-in-skill-packs.ts";
import { isOnSiteOf, type PagePlace } from "./page-place.ts";
import { parseSkillMarkdown, type DomainSkillPack } from "./parse-skill-markdown.ts";

const packSchema: z.ZodType<DomainSkillPack> = z.object({
  id: z.string(),
  title: z.string(),
  oneLineDescription: z.string(),
  allowedDomains: z.array(z.string()),
  allowedPathPrefixes: z.array(z.string()).optional(),
  intentKeywords: z.array(z.string()),
  requireExplicitDomainIfUrlMismatch: z.boolean(),
  instructionsMarkdown: z.string(),
});
const mostPacks = 80;
const stored = storedRecord<readonly DomainSkillPack[]>({
  key: "vyra_declarative_skill_md_packs_v1", schema: z.array(packSchema), initial: [],
});

/** Those of the studio, then those that it has learned. */
export function listDomainSkillPacks(): DomainSkillPack[] {
  return [...builtInSkillPacks, ...stored.getState()];
}

/** Keeps a SKILL.md, in place of an older one with the same id. */
export function saveSkillPack(markdown: string): { ok: true; skill: DomainSkillPack } | { ok: false; reason: string } {
  const parsed = parseSkillMarkdown(markdown);
  if (!parsed.valid) return { ok: false, reason: parsed.reason };
  const { skill } = parsed;
  const isKept = stored.update((packs) => [...packs.filter(({ id }) => id !== skill.id), skill].slice(-mostPacks));
  return isKept ? { ok: true, skill } : { ok: false, reason: "Failed persisting custom SKILL.md pack." };
}

export function dropSkillPack(id: string): void {
  if (stored.getState().some((pack) => pack.id === id)) stored.update((packs) => packs.filter((pack) => pack.id !== id));
}

/** Those for the page in front, whatever is asked, and those for another site that the prompt names. */
export function findSkillPacks(page: PagePlace | null, promptText: string): DomainSkillPack[] {
  const prompt = promptText.toLowerCase();
  return listDomainSkillPacks().filter(({ allowedDomains, allowedPathPrefixes: paths = [], intentKeywords }) => {
    const isOnSite = page !== null && allowedDomains.some((domain) => isOnSiteOf(page, domain));
    const isOnPage = isOnSite && (paths.length === 0 || paths.some((path) => page.path.startsWith(path.toLowerCase())));
    const isNamed = allowedDomains.some((domain) => isNamedIn(prompt, domain));
    const fitsWish = intentKeywords.length === 0 || intentKeywords.some((word) => prompt.includes(word));
    return (isOnPage || isNamed) && (isOnSite || fitsWish);
  });
}

const shortestName = 4;

function isNamedIn(prompt: string, domain: string): boolean {
  const name = domain.replace(/^(?:secure|app|www)\./i, "").replace(/\.(?:com|org|net|io|co)$/i, "").replace(/^get/i, "");
  return name.length >= shortestName && new RegExp(`(?<!\\w)${escapePattern(name)}(?!\\w)`, "i").test(prompt);
}
