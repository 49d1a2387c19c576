import { normalizeAgentAction, type AgentAction } from "./agent-action.ts";
import { uncover } from "./covered-text.ts";
import { findFencedActions, hasUnclearAction, isQuoted, type IsFromOutside } from "./fenced-actions.ts";
import { readGuessedAction } from "./guessed-action.ts";
import { endOfValues, wholeObjects } from "./json-spans.ts";
import { callsInOtherMarkup } from "./other-markup.ts";
import { readReply } from "./read-reply.ts";
import { repairJson, withDoubleQuotes } from "./repair-json.ts";

type ReadAction = (value: unknown) => AgentAction | null;

const toolKey = /"(?:tool|tool_name|action|name|function|type|command)"\s*:/;

/** What a reply that stopped inside an action may lack. */
const missingEndings = ["}", '"}', "true}", "false}"];

/**
 * Every action of a reply, in order. `isBareJson`: the whole reply is meant to be an action block. Without an action tag,
 * what stands so in a text from outside is only shown to the owner.
 */
export function extractAgentActions(reply: string, isBareJson = false, isFromOutside: IsFromOutside = () => false): AgentAction[] {
  const { text, actions: blocks, openAction } = readReply(reply);
  if (blocks.some((block) => parseActionJson(block).length > 0)) return readUpToFault(blocks);

  const cutOff = openAction === null ? [] : parseActionJson(openAction);
  if (cutOff.length > 0) return cutOff;

  const fenced = findFencedActions(text, isFromOutside).flatMap(({ json }) => parseFaultyJson(json, readGuessedAction));
  if (fenced.length > 0) return fenced;

  const bare = parseBareReply(uncover(text), isBareJson, isFromOutside);
  return bare.length > 0 ? bare : readUpToFault(blocks);
}

/**
 * Whether the reply broke off inside its last action. `extractAgentActions` may give that one all the same,
 * with half of what the model meant in its last value: harmless for a click, not for a file or a command.
 */
export function isActionCutOff(reply: string): boolean {
  const { text, actions, openAction } = readReply(reply);
  if (actions.some((block) => parseActionJson(block).length > 0)) return false;
  const lastBlock = openAction ?? uncover(text);
  if (parseFinishedJson(unfence(lastBlock), normalizeAgentAction).length > 0) return false;
  // Behind a tag that the model only speaks of come words.
  const isActionBegun = openAction === null ? /<vyra_a\w*$/i.test(text) : /^\s*(?:[{[]|$)/.test(openAction);
  return isActionBegun || parseActionJson(lastBlock).length > 0;
}

/** Whether one of the reply's actions can't be read. `extractAgentActions` gives only those before it. */
export function isActionUnreadable(reply: string): boolean {
  return readReply(reply).actions.some(isUnreadable);
}

function isUnreadable(block: string): boolean {
  return /\w\W+\w/.test(block) && parseFaultyJson(block).length === 0;
}

function readUpToFault(blocks: readonly string[]): AgentAction[] {
  const fault = blocks.findIndex(isUnreadable);
  return blocks.slice(0, fault === -1 ? undefined : fault).flatMap((block) => parseFaultyJson(block));
}

/** Whether a reply that acts nowhere shows an action which the model may have meant to take. */
export function showsOwnAction(reply: string, isFromOutside: IsFromOutside): boolean {
  const { text } = readReply(reply);
  return callsInOtherMarkup(text, isFromOutside) || hasUnclearAction(text, isFromOutside);
}

/** The actions of one block: an object, a list, or an object with the list `actions`. */
function parseActionJson(block: string): AgentAction[] {
  return parseBlock(block, normalizeAgentAction);
}

function parseBlock(block: string, readAction: ReadAction): AgentAction[] {
  const text = unfence(block);
  const finished = parseFinishedJson(text, readAction);
  if (finished.length > 0 || !text.includes("{")) return finished;
  const unfinished = text.slice(text.indexOf("{"));
  for (const ending of missingEndings) {
    const actions = parseJson(unfinished + ending, readAction);
    if (actions.length > 0) return actions;
  }
  return [];
}

function parseFinishedJson(text: string, readAction: ReadAction): AgentAction[] {
  const actions = parseJson(text, readAction);
  if (actions.length > 0) return actions;
  const whole = wholeObjects(text).flatMap((object) => parseJson(object, readGuessedAction));
  return whole.length > 0 ? whole : flatObjects(text).flatMap((object) => parseJson(object, readGuessedAction));
}

function unfence(block: string): string {
  return block.replace(/^```(?:json)?/i, "").replace(/```$/, "").trim();
}

/** Each span from an opening brace to the nearest closing one. */
function flatObjects(text: string): string[] {
  const objects: string[] = [];
  let end = 0;
  for (;;) {
    const start = text.indexOf("{", end);
    end = start < 0 ? 0 : text.indexOf("}", start) + 1;
    if (end === 0) return objects;
    objects.push(text.slice(start, end));
  }
}

function parseJson(text: string, readAction: ReadAction): AgentAction[] {
  if (!toolKey.test(text)) return [];
  try {
    return collectActions(JSON.parse(text), readAction);
  } catch {
    return [];
  }
}

function collectActions(value: unknown, readAction: ReadAction): AgentAction[] {
  const { actions, tool_calls: calls } = (value ?? {}) as { actions?: unknown; tool_calls?: unknown };
  const list = [value, actions, calls].find(Array.isArray);
  if (list) return list.flatMap((item) => collectActions(item, readAction));
  const action = readAction(value);
  return action ? [action] : [];
}

/** For blocks that the model did close: a reply that was cut off stays as it is. */
function parseFaultyJson(block: string, readAction: ReadAction = normalizeAgentAction): AgentAction[] {
  const actions = parseBlock(block, readAction);
  const repaired = actions.length > 0 ? block : repairJson(block);
  return repaired === block ? actions : parseBlock(repaired, readAction);
}

function parseBareReply(answer: string, isMeantAsActions: boolean, isFromOutside: IsFromOutside): AgentAction[] {
  if (isMeantAsActions) return parseActionJson(answer);
  const text = withDoubleQuotes(answer.trim());
  const isActionLike = /^[{[]/.test(text) && /"(?:tool|tool_name|action|name|function)"\s*:/.test(text);
  const isMeant = isActionLike && !isQuoted(text.slice(0, endOfValues(text) ?? undefined), isFromOutside);
  return isMeant ? parseBlock(text, readGuessedAction) : [];
}
