import { withoutCall } from "#common/guards/owner/plain-words.ts";
import { siteNamed } from "#common/net/address.ts";
import { isCommonName } from "#common/projects/common-names.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { nameToken } from "#common/text/name-token.ts";
import { plainly, plainName } from "#common/text/plainly.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { folderNameOf, normalizeProjectPath } from "../project-names.ts";
import type { ProjectRecord } from "../project-records.ts";
import { buildProjectAliases } from "./project-aliases.ts";

export interface CrossProjectRouteDecision {
  /** "none": the prompt stays in the current chat. */
  mode: "none" | "route_queue_heavy" | "route_instant" | "route_followup";
  targetProject?: ProjectRecord;
  /** The prompt without the words that name where it goes. */
  cleanPrompt: string;
  /** Of a follow-up: the prompt that it goes on with. */
  previousPrompt?: string;
  /** He hasn't called it a note: whoever reads it has to say whether it is work. */
  mayBeTask?: boolean;
}

export interface PreviousRoute {
  projectId: string;
  lastPromptText: string;
  timestamp: number;
}

interface PromptFacts {
  prompt: string;
  projects: readonly ProjectRecord[];
  activeProjectId: string | null;
  lastRoute: PreviousRoute | null;
  now: number;
}

/** "Vyra Bot: …" speaks to the studio itself. */
const assistantName = "(?:vyra[ _-]*bot|daravor)\\b";
/** Takes a project as a model, or asks what was done there. */
const comparison = new RegExp(
  "\\b(?:cop(?:y|ied|ying)|similar to|same(?: [\\w-]+){0,4} as|the (?:same )?way|as (?:at|for|in|on|with)|based on|inspired by|model(?:l?ed)?\\b.{0,40} (?:after|on)|compared? (?:to|with)"
    + "|match(?:es|ing)?|adapt|borrow|re-?use|take\\b.{0,40} from|use\\b.{0,40}(?: of| from|['’]s)|style|(?:did|do|had|have) (?:i|we|you)|(?:i|we|you) (?:did|had)|(?<!\\b(?:i|we|you|would|['’]d) )like)\\b",
  "i",
);
const isAssistant = new RegExp(`^${assistantName}`, "i");
const followUpTimeMs = 10 * 60_000;
const followUp = new RegExp(
  "^(?:(?:and|also|oh|plus|one more thing)[\\s,]+)*"
    + "(?:(?:add|append)(?: this)? to (?:that|the last|the previous) (?:note|task)"
    + "|(?:for|to) (?:them|that company|that project)(?: too| as well)?)"
    + "\\s*[:,]\\s*(?<rest>.+)$",
  "is",
);

/** A third note names the second, not all that came before. */
const earlierFollowUp = /^\[Follow-up to previous note "[^]*"\]: /;

const list = "(?:notes?|queue|backlog|to[ -]?do(?: list)?|checklist)";

/** Whoever compares with the place he is in wants the work done there. */
const staysHere =
  /\b(?:here|(?:this|our|the current) (?:app|chat|company|page|project|repo|site|tab|website|workspace))\b/i;

/**
 * Whether the owner gives this prompt to another of his projects. Naming one is not enough, he often
 * does so to explain or compare: the prompt has to be addressed to it.
 */
export function classifyCrossCompanyIntent(facts: PromptFacts): CrossProjectRouteDecision {
  const prompt = withoutCall(facts.prompt);
  const projects = facts.projects.filter(namedIn(prompt));
  const stay: CrossProjectRouteDecision = { mode: "none", cleanPrompt: facts.prompt.trim() };
  const addressed = projects.flatMap((project) => {
    const address = addressTo(project, prompt);
    return address ? [{ ...address, project, score: mentionScore(project, prompt) }] : [];
  });
  if (addressed.length === 0) return followUpOf(facts, prompt) ?? stay;

  const [best, second] = addressed.toSorted((one, other) => other.score - one.score);
  const meansActive = addressed.some(({ project }) => project.id === facts.activeProjectId);
  if (!best || best.score === second?.score || meansActive || staysHere.test(prompt)) return stay;
  const { place, cleanPrompt, project: targetProject } = best;
  if (projects.some((project) => project !== targetProject && isNamedBeside(project, cleanPrompt))) return stay;
  if (place === "queue") return { mode: "route_queue_heavy", targetProject, cleanPrompt };
  return { mode: "route_instant", targetProject, cleanPrompt, mayBeTask: place === "" };
}

/** The other project that a prompt takes as a model, while the work stays here. Null when several may be meant. */
export function findReferencedProject(prompt: string, projects: readonly ProjectRecord[], activeProjectId: string | null): ProjectRecord | null {
  if (!comparison.test(prompt)) return null;
  const isNamed = (alias: string) => {
    if (isCommonName(alias) || isAssistant.test(alias)) return false;
    // "Garden" may be a company, but "garden" is a word.
    const isWord = /^\p{L}+$/u.test(alias);
    return isWord ? /\p{Lu}/u.test(alias) && wholeWord(alias, "u").test(prompt) : countOf(alias, prompt) > 0;
  };
  const named = projects.filter(namedIn(prompt)).filter((project) => project.id !== activeProjectId && buildProjectAliases(project).some(isNamed));
  return named.length === 1 ? (named[0] ?? null) : null;
}

function followUpOf(
  { projects, activeProjectId, lastRoute, now }: PromptFacts,
  prompt: string,
): CrossProjectRouteDecision | null {
  const cleanPrompt = followUp.exec(prompt)?.groups?.["rest"]?.trim();
  if (!cleanPrompt || !lastRoute || now - lastRoute.timestamp > followUpTimeMs) return null;
  const targetProject = projects.find(({ id }) => id === lastRoute.projectId && id !== activeProjectId);
  if (!targetProject) return null;
  return { mode: "route_followup", targetProject, cleanPrompt, previousPrompt: lastRoute.lastPromptText.replace(earlierFollowUp, "") };
}

/** A quick look: to search a prompt for each way to call each of hundreds of projects takes seconds. */
function namedIn(prompt: string): (project: ProjectRecord) => boolean {
  const words = new Set(wordsIn(`${plainly(prompt)} ${plainName(prompt)}`));
  const isSaid = (word: string) => words.has(word) || words.has(`${word}s`) || word === "and";
  return (project) => buildProjectAliases(project).some((alias) => wordsIn(plainName(alias)).every(isSaid));
}

/** "Tea Shop: …", "For Tea Shop: …", "Tea Shop's backlog: …". Any other way to say it is for the model, which has a tool for it. */
function addressTo(project: ProjectRecord, prompt: string): { place: string; cleanPrompt: string } | null {
  const names = namesOf(project);
  if (!names) return null;
  const name = `(?:the )?(?:${names})(?:['’]?s(?= ${list}))?(?: (?:project|company|workspace|chat|repo))?`;
  const address = new RegExp(`^(?!${assistantName})(?:(?:for|für|para|per|pour|voor|in) )?${name}(?: (?<place>${list}))?\\s?:(?<rest>.+)$`, "is");
  const { place = "", rest = "" } = address.exec(prompt)?.groups ?? {};
  return rest.trim() ? { place: place.toLowerCase(), cleanPrompt: rest.trim() } : null;
}

/** "For Tea Shop, Oak and us, compare the prices", "Tea Shop: 20 cups, Oak: 30 cups" */
function isNamedBeside(project: ProjectRecord, prompt: string): boolean {
  const names = namesOf(project);
  return names !== "" && new RegExp(`(?:^|[.,;]\\s*)(?:${names})(?:\\s*:|,?\\s+(?:and|or)\\s)`, "i").test(prompt);
}

/** As one pattern. */
function namesOf(project: ProjectRecord): string {
  const aliases = buildProjectAliases(project).filter((alias) => !isCommonName(alias) && !isOnlyInAddress(project, alias));
  return aliases.map(patternOfName).join("|");
}

/** Whoever dictates says "Smith and Sons", and phones type another apostrophe or none, and few accents. */
function patternOfName(name: string): string {
  const withAccentsOrNot = escapePattern(name).replace(/(?=\P{ASCII})\p{L}/gu, (letter) => `(?:${letter}|${plainly(letter)})`);
  return withAccentsOrNot.replace(/['’]/g, "['’]?").replace(/ ?& ?| and /gi, "(?: ?& ?| (?:and|und|et|y|e|en) )");
}

/** "portal.acme.test" makes nobody call Acme "Portal". */
function isOnlyInAddress({ name, companyName = "", path, targetUrl }: ProjectRecord, alias: string): boolean {
  const names = [name, companyName, folderNameOf({ path })].map(nameToken);
  return siteNamed(targetUrl).startsWith(`${alias.toLowerCase()}.`) && !names.some((own) => own.includes(nameToken(alias)));
}

/** How surely the prompt means this project and not another of the same name. */
function mentionScore(project: ProjectRecord, prompt: string): number {
  const path = normalizeProjectPath(project.path);
  const folder = folderNameOf(project);
  const domains = buildProjectAliases(project).filter((alias) => alias.includes("."));
  const pathScore = path && normalizeProjectPath(prompt).includes(path) ? 8 : 0;
  const folderScore = folder.length >= 4 ? Math.min(6, 2 * countOf(folder, prompt)) : 0;
  return pathScore + folderScore + 5 * domains.filter((domain) => countOf(domain, prompt) > 0).length;
}

function countOf(name: string, prompt: string): number {
  return prompt.match(wholeWord(name, "giu"))?.length ?? 0;
}

function wholeWord(name: string, flags: string): RegExp {
  return new RegExp(`(?<![\\p{L}\\p{N}_])${patternOfName(name)}(?![\\p{L}\\p{N}_])`, flags);
}
