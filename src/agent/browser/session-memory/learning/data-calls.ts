import type { PageRecords } from "#common/operations/page-records.ts";
import { captureApiRecipe } from "#knowledge/playbooks/api-recipes.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { callInPage } from "../../page/script-methods.ts";

/** Keeps where the page has its data from. */
export async function keepDataCall(agent: DockedBrowserAgent, pageUrl: string): Promise<void> {
  const answer = await callInPage(agent, readCalls, []);
  const calls = answer.ok ? (answer.value ?? []) : [];
  calls.findLast(({ method, url }) => captureApiRecipe({ pageUrl, requestUrl: url, method }) !== null);
}

/** Runs in the page. */
function readCalls(): { method: string; url: string }[] {
  const { networkCalls = [] } = (globalThis as { __vyraDevTools?: PageRecords }).__vyraDevTools ?? {};
  return networkCalls.filter(({ ok }) => ok).map(({ method, url }) => ({ method, url }));
}
