import { findFrom } from "#common/text/tagged-blocks.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { ownNameOfTool } from "#common/tools/names-elsewhere.ts";
import { speaksOfOwnStep } from "./announced-step.ts";
import { uncover } from "./covered-text.ts";
import { holdsGuessedAction } from "./guessed-action.ts";
import { endOfValues, wholeObjects } from "./json-spans.ts";
import { withDoubleQuotes } from "./repair-json.ts";

// In code, the "<" of a tag is covered.
const fenceOpening = /```(?:(?:json)?\s*(?=[{[])|\w*\s*(?=\u{FDD0}vyra_action\b))/giu;
const fenceClosing = /[}\]]\s*```|\u{FDD0}\/vyra_action>\s*(?:```|$)/giu;
/** Around the actions and between two of them; in their texts they stay. */
const tags = /^<vyra_action\b[^<>]*>|<\/vyra_action>(?:$|\s*<vyra_action\b[^<>]*>)/gi;
/** Behind their words, some models write an action without our tag, or in that of another program. */
const bareOpening = /(?:^|\n)[ \t]*(?:<tool_calls?>\s*){0,2}(?=(?:\[\s*)?\{\s*["'](?:tool|tool_name|action|name|function)["']\s*:)/;
const foreignTags = /<\/?tool_calls?>/g;
const parameterKeys = /"(?:arguments|parameters|params|args|kwargs|tool_input|action_input)"\s*:/;
const toolKeys = /"(tool|tool_name|action|name|function)"\s*:\s*"([^"]+)"/g;

/** Whether something stands so in a text from outside that this chat has read: then it is shown, not meant. */
export type IsFromOutside = (value: unknown) => boolean;

export interface FencedAction {
  /** Of the whole block, fences included. */
  start: number;
  end: number;
  json: string;
}

interface Candidate extends FencedAction {
  /** Who quotes an action writes it so as well. */
  isTagged: boolean;
}

/** The code blocks of a reply's text that hold an action rather than code to read. */
export function findFencedActions(text: string, isFromOutside: IsFromOutside): FencedAction[] {
  const found = findCandidates(text, isFromOutside);
  const isStep = isOwnStep(text, found);
  return found.filter((candidate) => isMeant(candidate, isStep));
}

/** Whether one of those blocks may as well be a quotation, and counts as one. */
export function hasUnclearAction(text: string, isFromOutside: IsFromOutside): boolean {
  const found = findCandidates(text, isFromOutside);
  const isStep = isOwnStep(text, found);
  const isAlone = wordsAround(text, found) === "";
  // Words tell that a payload is only shown. Without any, or where a tool could use all of it, it may be the call of one that isn't there.
  return found.some((candidate) => !isMeant(candidate, isStep) && (candidate.isTagged || isAlone || mayBeAction(candidate.json)));
}

/** What has the form of the studio's actions, or of a call, is one. Any other may be the example that the reply presents. */
function isMeant({ isTagged, json }: Candidate, isStep: boolean): boolean {
  return isTagged ? isStep : callsTool(json) && (isStep || /"tool(?:_name)?"\s*:/.test(json) || parameterKeys.test(json));
}

function findCandidates(text: string, isFromOutside: IsFromOutside): Candidate[] {
  const found: Candidate[] = [];
  let at = 0;
  for (;;) {
    const opening = findFrom(fenceOpening, text, at);
    const closing = opening && findFrom(fenceClosing, text, opening.end);
    if (!closing) break;
    const code = uncover(text.slice(opening.end, closing.end)).replace(/```$/, "").trim();
    const isTagged = code.startsWith("<");
    const json = withDoubleQuotes(isTagged ? code.replace(tags, " ").trim() : code);
    const isAction = namesTool(json) && (!isTagged || endOfValues(json) === json.length);
    if (isAction && !isQuoted(json, isFromOutside)) found.push({ start: opening.start, end: closing.end, json, isTagged });
    at = closing.end;
  }
  const bare = found.length === 0 ? findBareAction(text, isFromOutside) : null;
  return bare ? [bare] : found;
}

function findBareAction(text: string, isFromOutside: IsFromOutside): Candidate | null {
  const opening = bareOpening.exec(text);
  const isInCode = opening !== null && text.slice(0, opening.index).split("```").length % 2 === 0;
  if (!opening || isInCode) return null;
  const json = withDoubleQuotes(uncover(text.slice(opening.index)).replace(foreignTags, " ").trim());
  const isAction = namesTool(json) && endOfValues(json) === json.length && !isQuoted(json, isFromOutside);
  return isAction ? { start: opening.index, end: text.length, json, isTagged: true } : null;
}

/** Who quotes an action introduces it with other words than who takes a step. */
function isOwnStep(text: string, blocks: readonly FencedAction[]): boolean {
  const words = wordsAround(text, blocks);
  return !words || speaksOfOwnStep(words);
}

function wordsAround(text: string, blocks: readonly FencedAction[]): string {
  return blocks.reduceRight((rest, { start, end }) => rest.slice(0, start) + rest.slice(end), text).trim();
}

export function isQuoted(json: string, isFromOutside: IsFromOutside): boolean {
  try {
    return isFromOutside(JSON.parse(json));
  } catch {
    const objects = wholeObjects(json);
    return objects.length > 1 ? objects.some((object) => isQuoted(object, isFromOutside)) : isFromOutside(json);
  }
}

/** Much ordinary JSON has a name, a package.json for one: that counts only when it is a tool's. */
function namesTool(json: string): boolean {
  return callsTool(json) || /"action"\s*:\s*"[^"]/.test(json);
}

/** What a webhook sends or a log lists has an `action` too, such as "opened". */
function callsTool(json: string): boolean {
  const isCall = parameterKeys.test(json);
  for (const [, key = "", value = ""] of json.matchAll(toolKeys)) {
    const isNamed = key.startsWith("tool") || (key === "action" && isCall);
    if (isNamed || factsOfTool(isCall || key === "action" ? ownNameOfTool(value) : value)) return mayBeAction(json);
  }
  return false;
}

/** What can't be read yet may still be mended. */
function mayBeAction(json: string): boolean {
  try {
    return holdsGuessedAction(JSON.parse(json));
  } catch {
    return true;
  }
}

export function holdsKnownTool(json: string): boolean {
  return json.includes('"') && [...json.matchAll(toolKeys)].some(([, , value = ""]) => factsOfTool(value));
}
