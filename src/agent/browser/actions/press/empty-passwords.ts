import type { DockedBrowserAgent } from "../../core/contract.ts";
import { callInPage } from "../../page/script-methods.ts";

/** After the owner's no: what was typed for him would still stand where the page's scripts can read it. */
export async function emptyPasswords(agent: DockedBrowserAgent): Promise<void> {
  const frames = agent.lastReadFrames.filter(({ length }) => length > 0);
  await Promise.all([[], ...frames].map((frame) => callInPage(agent, "emptyPasswords", [], { frame })));
}
