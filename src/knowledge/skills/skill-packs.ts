import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { isSiteNamedIn } from "../sites/site-name.ts";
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
/** Of the packs that are offered at once. Where the owner works every day, each of his tasks has one. */
const mostLearned = 2;
const stored = storedRecord<readonly DomainSkillPack[]>({
  key: "vyra_declarative_skill_md_packs_v1", schema: entriesOf(packSchema), initial: [],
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

export function dropLearnedSkillPacks(): void {
  stored.update(() => []);
}

/** Those for the page in front, whatever is asked, and those for another site that the prompt names. */
export function findSkillPacks(page: PagePlace | null, promptText: string): DomainSkillPack[] {
  const prompt = promptText.toLowerCase();
  const fitOf = ({ intentKeywords }: DomainSkillPack) => intentKeywords.filter((word) => saysWord(prompt, word)).length;
  const isOffered = (pack: DomainSkillPack) => {
    const { allowedDomains, allowedPathPrefixes: paths = [], intentKeywords } = pack;
    const isOnSite = page !== null && allowedDomains.some((domain) => isOnSiteOf(page, domain));
    const isOnPage = isOnSite && (paths.length === 0 || paths.some((path) => page.path.startsWith(path.toLowerCase())));
    const isNamed = allowedDomains.some((domain) => isSiteNamedIn(prompt, domain));
    return (isOnPage || isNamed) && (isOnSite || intentKeywords.length === 0 || fitOf(pack) > 0);
  };
  const learned = stored.getState().filter(isOffered).toSorted((one, other) => fitOf(other) - fitOf(one));
  return [...builtInSkillPacks.filter(isOffered), ...learned.slice(0, mostLearned)];
}
