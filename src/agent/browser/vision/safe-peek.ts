import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { hideSecrets } from "./hide-secrets.ts";
import { captureInTime } from "./take-picture.ts";

export type SafePeek = { ok: true; dataUrl: string; sizeBytes: number } | { ok: false; reason: string };

/** Whether the page in front comes from a server on this machine. */
export function canPeek({ currentUrl }: Pick<DockedBrowserAgent, "currentUrl">): boolean {
  return isLocalServerUrl(currentUrl);
}

/** A picture of the app in the page in front, for the eyes of whoever holds the phone. No picture where its secrets can't be hidden. */
export async function takeSafePeek(agent: DockedBrowserAgent): Promise<SafePeek> {
  const problem = await agent.refreshPageFacts();
  if (problem) return { ok: false, reason: problem };
  const hidden = [await hideSecrets(agent)];
  const dataUrl = await captureInTime(agent);
  // A page that has loaded anew in the meantime showed them again.
  hidden.push(await hideSecrets(agent));
  await Promise.all(hidden.map(({ show }) => show()));
  if (!canPeek(agent) || hidden.some(({ count }) => count === null)) return { ok: false, reason: "its secrets can't be hidden" };
  const data = /^data:image\/\w+;base64,(.+)$/s.exec(dataUrl)?.[1];
  return data ? { ok: true, dataUrl, sizeBytes: Math.floor((data.length * 3) / 4) } : { ok: false, reason: "the page gave no picture" };
}
