import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { isPrivateNetworkHost } from "../sites/private-network-host.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { builtInSitePlaybooks } from "./built-in-site-playbooks.ts";
import { isSaving } from "./playbook-steps.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";
import { stepSchema } from "./stored-playbook.ts";
import { companyAtWork } from "./whose-way.ts";

type SubSkillType = keyof typeof subSkills;

/** One thing that can be done on all pages of a kind, each time with another value. */
interface ParameterizedSkill {
  /** Domain, route family and type. */
  skillId: string;
  domain: string;
  routeFamilyPattern: string;
  subSkillType: string;
  /** Stands for the value. */
  parameterPlaceholder?: string;
  steps: PlaybookStep[];
  successCount: number;
  /** ISO */
  updatedAt: string;
}

interface SkillComposition {
  composedSteps: PlaybookStep[];
  matchedSkills: string[];
}

/** The first whose `sign` stands in a step takes the step: "startdate" is a date, "update" none. The order is also that in which a prompt's wishes are met. */
const subSkills = {
  "skill:date_filter": {
    sign: /(?<!up|vali|candi|man)date|(?<!o|ar|st)range|last 30|past 30|all time|this month|this year|calendar|period/,
    wish: phrasePattern("(?:last|past) \\d+ days", "all time", "this (?:month|year|week)", "yesterday", "today", "date range", "q[1-4]"),
    placeholder: "{{DATE_RANGE_LABEL}}",
  },
  "skill:status_filter": {
    sign: /status|(?<!inter|radio|hyper|pro|re)active|archived|(?<!pre)paid|overdue|draft/,
    wish: phrasePattern("status", "paid", "unpaid", "overdue", "draft", "active", "archived", "awaiting"),
    placeholder: "{{STATUS_LABEL}}",
  },
  "skill:search_or_filter": {
    sign: /(?<!re)search|filter|find|(?<!j)query/,
    wish: phrasePattern("search for", "filter by", "find"),
    placeholder: "{{SEARCH_QUERY}}",
  },
  "skill:open_export_and_download": {
    sign: /export|download|csv|pdf|excel(?!l)|xlsx|(?<!blue|finger|foot|s)print/,
    wish: phrasePattern("export", "download", "csv", "pdf", "excel", "print"),
    placeholder: "{{EXPORT_FORMAT}}",
  },
  "skill:table_pagination_sweep": {
    sign: /next page|pagination|load more|show more|page \d/,
    wish: phrasePattern("all pages", "next page", "paginate", "every page"),
    placeholder: "",
  },
};
const typesBySign: readonly SubSkillType[] = [
  "skill:date_filter", "skill:open_export_and_download", "skill:search_or_filter", "skill:status_filter", "skill:table_pagination_sweep",
];
const datePhrase = phrasePattern("last \\d+ days", "past \\d+ days", "all time", "this (?:month|year|week)", "yesterday", "today");
/** "Print them as a PDF" wants the file. */
const exportFormats = ["csv", "pdf", "excel", "xlsx", "print"].map((format) => phrasePattern(format));
const changingStatus = phrasePattern("approve", "cancel", "change", "edit", "make", "mark", "pay", "set", "update");
/** Nobody works there in tables. */
const socialSites = /(?:^|\.)(?:facebook|messenger|instagram|youtube|tiktok|x|twitter|reddit)\.com$|(?:^|\.)youtu\.be$/;

const skillSchema: z.ZodType<ParameterizedSkill> = z.object({
  skillId: z.string(),
  domain: z.string(),
  routeFamilyPattern: z.string(),
  subSkillType: z.string(),
  parameterPlaceholder: z.string().optional(),
  steps: z.array(stepSchema),
  successCount: z.number(),
  updatedAt: z.string(),
});
const skillStore = storedRecord<Record<string, ParameterizedSkill>>({
  key: "vyra_site_skills_v1",
  schema: entriesByName(skillSchema),
  initial: {},
});

/** Takes out of a workflow what also helps with other tasks on pages of its kind. */
export function deriveParameterizedSkills({ domain, urlPathPattern, routeFamilyPattern, stepsJson, learnedFor }: SitePlaybook): ParameterizedSkill[] {
  const family = routeFamilyPattern || parseSiteUrl(`https://${domain}${urlPathPattern}`).routeFamilyPattern;
  const known = skillStore.getState();
  const skills: Record<string, ParameterizedSkill> = {};
  // The fields of a form look for nothing.
  const hasForm = stepsJson.some(isSaving);
  for (const step of stepsJson) {
    const type = typeOf(step);
    if (!type || (hasForm && step.action !== "click") || changesSomething(step, type)) continue;
    const { placeholder } = subSkills[type];
    const skillId = skillIdOf(domain, family, type, learnedFor);
    skills[skillId] = {
      skillId, domain, routeFamilyPattern: family, subSkillType: type,
      ...(placeholder && { parameterPlaceholder: placeholder }),
      steps: [{ ...step, ...(placeholder && { valuePlaceholder: placeholder }) }],
      successCount: (known[skillId]?.successCount ?? 0) + 1,
      updatedAt: new Date().toISOString(),
    };
  }
  const written = Object.values(skills);
  if (written.length > 0) skillStore.update((stored) => ({ ...stored, ...skills }));
  return written;
}

/** Apps of several companies take turns at one address of this computer. */
function skillIdOf(domain: string, family: string, type: string, company = ""): string {
  return [domain, family, type, ...(company && isPrivateNetworkHost(domain) ? [company] : [])].join("::");
}

export function forgetParameterizedSkills(): void {
  skillStore.update(() => ({}));
}

/** Puts together what a prompt asks for from what is known of the page; null where that is nothing. */
export function composeSkillStepsForPrompt(address: string, prompt: string): SkillComposition | null {
  const { domain, routeFamilyPattern } = parseSiteUrl(address);
  if (!prompt || domain === "unknown" || socialSites.test(domain)) return null;
  if (Object.keys(skillStore.getState()).length === 0) builtInSitePlaybooks.forEach(deriveParameterizedSkills);
  const skills = Object.entries(subSkills)
    .filter(([, { wish }]) => wish.test(prompt))
    .flatMap(([type]) => skillStore.getState()[skillIdOf(domain, routeFamilyPattern, type, companyAtWork())] ?? [])
    .filter(({ steps }) => steps.length > 0);
  if (skills.length === 0) return null;
  return {
    composedSteps: skills.flatMap(({ subSkillType, steps }) => steps.map((step) => ({ ...step, ...followUpOf(subSkillType, prompt) }))),
    matchedSkills: skills.map(({ subSkillType }) => subSkillType),
  };
}

function typeOf({ action, exactText, ariaName, cssSelector, description, popoverFollowUpIntent }: PlaybookStep): SubSkillType | undefined {
  const text = [exactText, ariaName, cssSelector, description, popoverFollowUpIntent].join(" ").toLowerCase();
  return typesBySign.find((type) => subSkills[type].sign.test(text) || (type === "skill:search_or_filter" && action === "type"));
}

/** "Mark as paid" shows no paid invoices. */
function changesSomething(step: PlaybookStep, type: SubSkillType): boolean {
  return type !== "skill:open_export_and_download" && (isSaving(step) || (type === "skill:status_filter" && changingStatus.test(step.exactText ?? "")));
}

/** What to choose in the menu that the step opens. */
function followUpOf(type: string, prompt: string): Pick<PlaybookStep, "popoverFollowUpIntent"> {
  const [range] = (type === "skill:date_filter" && datePhrase.exec(prompt)) || [];
  const [format] = type === "skill:open_export_and_download" ? exportFormats.flatMap((known) => known.exec(prompt)?.[0] ?? []) : [];
  if (range) return { popoverFollowUpIntent: range };
  return format ? { popoverFollowUpIntent: `${format.toUpperCase()}|Export` } : {};
}
