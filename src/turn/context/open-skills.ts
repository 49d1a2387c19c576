import { z } from "zod";
import { tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { LoadedOpenSkill, OpenSkillEntry } from "#common/operations/skill-operations.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

const listLifetimeMs = 5 * 60_000;
const mostListed = 15;

const entrySchema = z.object({
  id: z.string().min(1),
  name: z.string(),
  description: z.string().catch(""),
  tags: z.array(z.string()).catch([]),
  staticScanPassed: z.boolean().catch(false),
});
const loadedSchema = z.object({ id: z.string().min(1), bodyMarkdown: z.string() });

let skills: OpenSkillEntry[] = [];
let refreshedAt = 0;
let refresh: Promise<void> | null = null;
const loadedSkills = new Map<string, LoadedOpenSkill>();

export function buildOpenSkillsIndex(entries: readonly OpenSkillEntry[]): string {
  const lines = entries
    .filter(({ staticScanPassed }) => staticScanPassed)
    .slice(0, mostListed)
    .map(({ id, name, description, tags }) => {
      const shownTags = tags.length > 0 ? ` [${tags.slice(0, 3).join(", ")}]` : "";
      return `- \`${id}\`: ${firstCharacters(name, 60)} — ${firstCharacters(description, 110)}${shownTags}`;
    });
  if (lines.length === 0) return "";
  return ["AVAILABLE OPEN SKILLS (L1 Index — load full SKILL.md only when matched):", ...lines].join("\n");
}

/** The skills that fit a prompt, best first. */
export function matchOpenSkills(prompt: string, entries: readonly OpenSkillEntry[], limit = 2): OpenSkillEntry[] {
  const text = prompt.toLowerCase();
  if (!text.trim()) return [];
  // Every description holds a few words like "the" and "with".
  const { featureTokens, actionTokens } = tokenizePromptIntent(text);
  const telling = new Set([...featureTokens, ...actionTokens]);
  const words = new Set(text.match(/[\p{L}\d]{3,}/gu)?.filter((word) => telling.has(word)));
  return entries
    .filter(({ staticScanPassed }) => staticScanPassed)
    .map((entry) => ({ entry, score: scoreOf(entry, text, words) }))
    .filter(({ score }) => score >= 3)
    .sort((one, other) => other.score - one.score)
    .slice(0, limit)
    .map(({ entry }) => entry);
}

function scoreOf(entry: OpenSkillEntry, text: string, words: ReadonlySet<string>): number {
  // "Angebot" names the skill "Angebote".
  const isOneOf = (named: string) => [...words].some((word) => word.length > 4 && named.toLowerCase().startsWith(word) && named.length <= word.length + 2);
  const isNamed = [entry.id, entry.name].some((named) => named.trim() && (saysWord(text, named) || isOneOf(named)));
  // "ai" is no part of "email".
  const tags = entry.tags.filter((tag) => tag.length >= 2 && saysWord(text, tag));
  let score = (isNamed ? 6 : 0) + tags.length * 3;
  for (const word of words) {
    if (saysWord(entry.name, word)) score += 2;
    // Most languages have many that say nothing, such as "für" and "die".
    else if (word.length > 3 && saysWord(entry.description, word)) score += 1;
  }
  return score;
}

/** Brings the list up to date and loads what fits the prompt; whatever fails leaves things as they were. */
export async function refreshOpenSkills(prompt = ""): Promise<void> {
  const shell = getShellBridge();
  if (!shell) return;
  if (skills.length === 0 || Date.now() - refreshedAt > listLifetimeMs) {
    if (shell.skillsListL1) refresh ??= loadList(shell.skillsListL1);
    await refresh;
  }
  if (!prompt || !shell.skillsLoadL2) return;
  for (const { id } of matchOpenSkills(prompt, skills)) {
    if (!loadedSkills.has(id)) await loadSkill(id, shell.skillsLoadL2);
  }
}

/** Looks at the owner's skills anew, for him to see. They are in force from then on. Null where there is no host to ask. */
export async function lookAtOpenSkills(): Promise<{ folder: string; skills: readonly OpenSkillEntry[] } | null> {
  const found = await getShellBridge()?.skillsListL1?.();
  if (found) await loadList(async () => found);
  return found ?? null;
}

async function loadList(listSkills: () => Promise<unknown>): Promise<void> {
  try {
    const listed = listIn(await listSkills());
    skills = listed.flatMap((entry) => entrySchema.safeParse(entry).data ?? []);
    refreshedAt = Date.now();
    // The owner may have changed them.
    const { skillsLoadL2 } = getShellBridge() ?? {};
    if (skillsLoadL2) await Promise.all([...loadedSkills.keys()].map((id) => loadSkill(id, skillsLoadL2)));
  } catch {
    // The old list goes on serving.
  } finally {
    refresh = null;
  }
}

function listIn(answer: unknown): unknown[] {
  const inner = z.object({ skills: z.array(z.unknown()) }).safeParse(answer).data?.skills;
  return inner ?? (Array.isArray(answer) ? answer : []);
}

async function loadSkill(skillId: string, load: (request: { skillId: string }) => Promise<unknown>): Promise<void> {
  try {
    const answer = await load({ skillId });
    const inner = z.object({ skill: z.unknown() }).safeParse(answer).data?.skill;
    const skill = loadedSchema.safeParse(inner ?? answer).data;
    if (skill) loadedSkills.set(skillId, skill);
  } catch {
    // It is asked for again with the next prompt that it fits.
  }
}

/** The list of skills, and those that fit the goal in full. */
export function openSkillsPrompt(goal: string): string {
  const bodies = matchOpenSkills(goal, skills).flatMap(({ id, name }) => {
    const loaded = loadedSkills.get(id);
    return loaded ? [`# Skill: ${name}\n${loaded.bodyMarkdown.trim()}`] : [];
  });
  const told = [buildOpenSkillsIndex(skills), ...bodies].filter(Boolean).join("\n\n");
  // The owner has collected them, and others have written them: their names and descriptions, too.
  if (told) noteOutsideWords(getTurnSessionId(), "a skill", told);
  return told;
}
