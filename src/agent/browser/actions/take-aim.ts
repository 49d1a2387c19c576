import { isHumanCheck } from "#common/net/challenge-wall.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { describeCeasefire, refuseOnChallenge } from "../snapshot/challenge-reading.ts";
import { aimStep } from "./aim-step.ts";
import { refuse } from "./answered-step.ts";
import { browserTools } from "./browser-tools.ts";
import { withReading } from "./commands/read-command.ts";
import { factsOf } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import type { StepResult } from "./step-result.ts";
import type { ToolStep } from "./tool-step.ts";

/** Links may have the title of an article. */
const longestCheckName = 60;

const humansTurn = "Left a check for humans to the owner";

/** A step that is aimed, with what holds at this moment. */
export interface AimedStep {
  step: ToolStep;
  facts: StepFacts;
  /** What the page calls the element. */
  target: string;
}

/** Finds what the step is about; what can't be aimed at has its result already. */
export async function takeAim(named: ToolStep): Promise<AimedStep | StepResult> {
  const wanted = withReading(named);
  const { agent, signal } = wanted;
  const isInBrowser = browserTools.has(wanted.action.tool);
  const ceasefire = isInBrowser ? await refuseOnChallenge(agent, wanted.action) : null;
  if (ceasefire) return refuse(wanted, { kind: "refuse", text: ceasefire, summary: humansTurn });
  const aimed = await aimStep(wanted);
  signal.throwIfAborted();
  if ("problem" in aimed) return { outcome: "failed", text: aimed.problem };
  const { action, ...aim } = aimed;
  const { element } = aim;
  const step = { ...wanted, action: withDirectAddress(action) };
  // What goes into a field belongs to the field, whatever sends it.
  const isFilledIn = action.tool === "type" || action.tool === "select";
  const target = (isFilledIn ? "" : element.button) || element.label || element.beside;
  if (target.length < longestCheckName && isHumanCheck(target)) {
    return { ...refuse(step, { kind: "refuse", text: await describeCeasefire(agent), summary: humansTurn }), target };
  }
  return { step, facts: factsOf(step, aim), target };
}

/** Where the owner has drawn a border, pages that only redirect are passed by. */
function withDirectAddress(action: ToolStep["action"]): ToolStep["action"] {
  const url = wantedAddress(action);
  const { unwrappedUrl } = checkScopeLockUrl(url);
  return unwrappedUrl === url.trim() ? action : { ...action, url: unwrappedUrl };
}
