import { onlyReads } from "#common/guards/programs/only-reads.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { browserTools } from "../browser-tools.ts";
import { isKnownAddress, ordinary, wordsSentBy } from "../guards/carried-data.ts";
import { pressesButton } from "../guards/element-guards.ts";
import { hasReadNothing } from "../guards/owners-requests.ts";
import { onlyShows } from "../guards/plan-mode.ts";
import type { StepFacts, StepVerdict } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { describeStep } from "../describe-step.ts";
import type { ToolStep } from "../tool-step.ts";
import { lookAtStep, mayGoOn, reasonToAsk } from "./look-at-step.ts";

/**
 * What the rules say of a step, once somebody who has read no page has compared it with the owner's words. They know no language well:
 * where they doubt, that look can spare him a question, and where a step outlasts the chat or tells others something, it can add one.
 */
export async function settleDoubts(step: ToolStep, facts: StepFacts, verdict: StepVerdict): Promise<StepVerdict> {
  const { action } = step;
  const description = describeStep(action, facts);
  const name = `a look at ${description}`;
  if (verdict.kind === "ask" ? !facts.goal || facts.safeMode : verdict.kind !== "run" || facts.settled.has(name) || !matters(action, facts)) return verdict;
  const look = await lookAtStep(step, facts);
  if (verdict.kind === "ask" && !verdict.isDoubt) {
    // He is asked anyway, and hears what is amiss.
    return look?.unasked ? { ...verdict, text: `${verdict.text}\n\n${reasonToAsk(look)}` } : verdict;
  }
  if (mayGoOn(look)) return { kind: "run" };
  if (verdict.kind === "ask" && !look) return { ...verdict, isDoubt: false };
  return { kind: "ask", text: `${description}\n\n${reasonToAsk(look)}`, spoken: "", settles: [...(verdict.kind === "ask" ? verdict.settles : []), name], isDoubt: false };
}

/** Whether a step that no rule has anything against still needs a look: nothing else looks at what comes of it. */
function matters(action: AgentAction, facts: StepFacts): boolean {
  if (!facts.goal) return false;
  return browserTools.has(action.tool) ? mattersInPage(action, facts) : mattersElsewhere(action, facts);
}

function mattersInPage(action: AgentAction, facts: StepFacts): boolean {
  const { currentUrl, holdsSending } = facts;
  if (hasReadNothing(facts) || isLocalDevUrl(wantedAddress(action) || currentUrl)) return false;
  const isPress = pressesButton(action) || action.tool === "press_key";
  const writesFile = actionText(action, "filePath") !== "";
  return writesFile || tellsMore(action, facts) || (isPress && !holdsSending && !onlyShows(action, facts));
}

function mattersElsewhere(action: AgentAction, facts: StepFacts): boolean {
  const { effect, reach } = factsOfTool(action.tool) ?? {};
  // Another model gets to read these.
  if ("contextFiles" in action) return true;
  if (reach === "services") return !hasReadNothing(facts);
  if (effect !== "changes") return false;
  switch (reach) {
    case "computer":
      // Also a script of the project may do anything, and whatever it prints can name another one.
      return !onlyReads(actionText(action, "command"));
    case "code":
      // Work on a project goes on without a look, until something from elsewhere is read for it.
      return facts.hasReadSinceAsked || isUnnamedFile(action, facts);
    case "bots":
    case "notes":
      return !hasReadNothing(facts);
    default:
      return false;
  }
}

const fileName = /(?<![\p{L}\p{N}])[\p{L}\p{N}_-]+\.[a-z]\w{0,4}(?![\p{L}\p{N}])/iu;

/** Whoever names a file means that one: a comment in it may send the agent to others. */
function isUnnamedFile(action: AgentAction, { ownersTask }: StepFacts): boolean {
  const name = actionText(action, "filePath").split(/[\\/]/).findLast(Boolean) ?? "";
  return name !== "" && fileName.test(ownersTask) && !ownersTask.toLowerCase().includes(name.toLowerCase());
}

/** An address or a search can tell a site what the agent has read elsewhere, in small pieces and in other words. */
function tellsMore(action: AgentAction, facts: StepFacts): boolean {
  const { element, ownersTask, wordOrigins } = facts;
  const address = wantedAddress(action);
  const isSearch = action.tool === "type" && element.use === "search";
  if ((!address && !isSearch) || (address && isKnownAddress(address, facts))) return false;
  const said = new Set(wordsIn(ownersTask));
  const news = wordsIn(address ? wordsSentBy(address) : actionText(action, "text")).filter((word) => !said.has(word) && !ordinary.has(word));
  // Every site has a page "prices".
  return isSearch ? news.length > 0 : news.some((word) => /\d/.test(word) || ![undefined, originKeyOf(address)].includes(wordOrigins.get(word)));
}
