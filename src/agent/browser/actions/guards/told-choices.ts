import { isLocalDevUrl } from "#common/net/local-server.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { forgetChoices, noteChoice } from "#conversation/limits/word-origins.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressOf } from "../press/press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";
import type { StepFacts } from "./step-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** So much of a secret gets out at most: one of four links tells two bits, one of a thousand ten. */
const mostUnseen = 4;

/**
 * Whether a step could go on spelling something out: a page that has a link or a button for each letter learns from what the agent chooses what
 * it has read elsewhere. Nobody can tell that from a single step, so from time to time somebody looks at the last ones.
 */
export function mayTellByChoice(action: AgentAction, facts: StepFacts): boolean {
  const place = placeOfChoice(action, facts);
  const site = originKeyOf(place);
  const { choices, readings } = facts.wordOrigins;
  if (site === "" || isLocalDevUrl(place) || (choices.get(site) ?? 0) < mostUnseen) return false;
  return readings.some(({ source }) => originKeyOf(source) !== site);
}

/** To be called with each step that is about to run. */
export function noteToldChoice({ action, task, isApproved }: ToolStep, facts: StepFacts): void {
  const place = placeOfChoice(action, facts);
  if (isApproved) forgetChoices(task.sessionId, place);
  if (place) noteChoice(task.sessionId, place);
}

/** To be called when a second look has found that the owner wants a step. */
export function forgetToldChoices({ action, task }: ToolStep, facts: StepFacts): void {
  forgetChoices(task.sessionId, placeOfChoice(action, facts));
}

/** "" where nothing is chosen. The words of a search are judged as what they say. */
function placeOfChoice(action: AgentAction, { currentUrl }: StepFacts): string {
  const press = pressOf(action);
  if (action.tool === "search" || press === "fill") return "";
  return press === null ? wantedAddress(action) : currentUrl;
}
