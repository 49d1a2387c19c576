import { factsOfTool } from "#common/tools/all-tools.ts";
import { actionText, normalizeAgentAction, type AgentAction } from "./agent-action.ts";
import { findFencedActions } from "./fenced-actions.ts";
import { repairJson } from "./repair-json.ts";
import { actionTag, takeClosedBlocks, takeOpenBlock, withoutLeadingReasoning } from "./tagged-blocks.ts";

type ReadAction = (value: unknown) => AgentAction | null;

const toolKey = /"(?:tool|action|name|type|command)"\s*:/;

/** What a reply that stopped inside an action may lack. */
const missingEndings = ["}", '"}', "true}", "false}"];

/** Every action of a reply, in order. `isBareJson`: the whole reply is meant to be an action block. */
export function extractAgentActions(reply: string, isBareJson = false): AgentAction[] {
  const answer = withoutLeadingReasoning(reply);
  const blocks = takeClosedBlocks(answer, actionTag).contents;
  if (blocks.some((block) => parseActionJson(block).length > 0)) return blocks.flatMap(parseFaultyJson);

  const openBlock = takeOpenBlock(answer, actionTag).content;
  const cutOff = openBlock === null ? [] : parseActionJson(openBlock);
  if (cutOff.length > 0) return cutOff;

  const fenced = findFencedActions(answer).flatMap(({ json }) => parseBlock(json, readGuessedAction));
  if (fenced.length > 0) return fenced;

  const bare = parseBareReply(answer, isBareJson);
  return bare.length > 0 ? bare : blocks.flatMap(parseFaultyJson);
}

/**
 * Whether the reply broke off inside its last action. `extractAgentActions` may give that one all the same,
 * with half of what the model meant in its last value: harmless for a click, not for a file or a command.
 */
export function isActionCutOff(reply: string): boolean {
  const { rest, contents } = takeClosedBlocks(withoutLeadingReasoning(reply), actionTag);
  if (contents.some((block) => parseActionJson(block).length > 0)) return false;
  const openBlock = takeOpenBlock(rest, actionTag).content;
  const lastBlock = openBlock ?? rest;
  if (parseFinishedJson(unfence(lastBlock), normalizeAgentAction).length > 0) return false;
  // Behind a tag that the model only speaks of come words.
  const isActionBegun = openBlock === null ? /<vyra_a\w*$/i.test(rest) : /^\s*(?:[{[]|$)/.test(openBlock);
  return isActionBegun || parseActionJson(lastBlock).length > 0;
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
  return actions.length > 0 ? actions : flatObjects(text).flatMap((object) => parseJson(object, readGuessedAction));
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
  const list = Array.isArray(value) ? value : (value as { actions?: unknown } | null)?.actions;
  if (Array.isArray(list)) return list.flatMap((item) => collectActions(item, readAction));
  const action = readAction(value);
  return action ? [action] : [];
}

/** For blocks that the model did close: a reply that was cut off stays as it is. */
function parseFaultyJson(block: string): AgentAction[] {
  const actions = parseActionJson(block);
  const repaired = actions.length > 0 ? block : repairJson(block);
  return repaired === block ? actions : parseActionJson(repaired);
}

function parseBareReply(answer: string, isMeantAsActions: boolean): AgentAction[] {
  if (isMeantAsActions) return parseActionJson(answer);
  const text = answer.trim();
  const isActionLike = text.startsWith("{") && /"(?:tool|action|name)"\s*:/.test(text);
  return isActionLike ? parseBlock(text, readGuessedAction) : [];
}

/**
 * JSON outside action tags, or a part of a broken block, may be anything: there a `name` alone makes an
 * action only when it is a tool's.
 */
function readGuessedAction(value: unknown): AgentAction | null {
  const action = normalizeAgentAction(value);
  const isOnlyNamed = action && !factsOfTool(action.tool) && actionText(action, "name").trim() === action.tool;
  return isOnlyNamed ? null : action;
}
