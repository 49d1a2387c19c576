import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { isFreeAddress } from "./guards/free-address.ts";
import { factsOf, noAim } from "./guards/step-facts.ts";

/**
 * The links of an answer that open at once when the owner clicks them: their own site leads there, or opening them neither does nor tells anything.
 * Undefined where nothing was read that others have written: then nobody can have misled whoever wrote them.
 */
export function checkedLinks(agent: DockedBrowserAgent, task: TaskFacts, answer: string): string[] | undefined {
  const addresses = [...new Set(webAddressesIn(answer))];
  if (addresses.length === 0 || !getUntrustedInputTaint(task.sessionId).hasReadOutside) return undefined;
  const facts = factsOf({ agent, task, action: { tool: "navigate" }, signal: new AbortController().signal }, noAim);
  const { own, found } = facts.linkPlaces ?? {};
  const isLinkedThere = (address: string) => [own, found].some((places) => places?.has(normalizeUrlForComparison(address))) && !soundsLikeDeed(address);
  return addresses.filter((address) => isLinkedThere(address) || isFreeAddress(address, facts)).map(normalizeUrlForComparison);
}
