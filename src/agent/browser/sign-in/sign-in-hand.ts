import { hasSameAccounts } from "#common/net/public-site.ts";
import { pause } from "#common/pause.ts";
import type { SignInControl } from "../../in-page/sign-in/controls.ts";
import type { ReachedControl } from "../../in-page/sign-in/reach-control.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { raiseToPage } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";

export const ownerHasBrowser = "The owner has taken the browser.";

/** Shows the owner what the agent does, and where. */
export function pointAt(agent: DockedBrowserAgent, { x, y }: { x: number; y: number }, label: string): void {
  // Real Chrome has its own window.
  const cursor = agent.viewMode === "chrome" ? null : { tabId: agent.activeTabId, x: Math.round(x), y: Math.round(y) };
  agent.showWork({ cursor, status: label });
}

/** A person is never equally fast twice. */
export function hesitate(ms: number, upToMoreMs: number): Promise<void> {
  return pause(ms + Math.floor(Math.random() * upToMoreMs));
}

/** Clicks a control of the sign-in form. Gives the reason when it could not. */
export async function pressControl(
  agent: DockedBrowserAgent,
  name: SignInControl,
  label: string,
  signal: AbortSignal,
  frame: FrameWay = [],
): Promise<string | null> {
  const reached = await reach(agent, name, frame, signal);
  if ("problem" in reached) return reached.problem;
  pointAt(agent, reached, label);
  const isClicked = await agent.sendNativeTrustedClick(reached.x, reached.y, signal);
  signal.throwIfAborted();
  if (isClicked) return null;
  if (agent.controlMode === "user") return ownerHasBrowser;
  await callInPage(agent, "clickControl", [name], { frame });
  return null;
}

/** Where a control of the form can be hit, in the pixels of the whole page. */
export async function reach(agent: DockedBrowserAgent, name: SignInControl, frame: FrameWay, signal: AbortSignal): Promise<ReachedControl> {
  const reached = await callInPage(agent, "reachControl", [name], { frame });
  signal.throwIfAborted();
  if (!reached.ok) return { problem: reached.error };
  const found = reached.value ?? { problem: "The page gave no answer." };
  return "problem" in found ? found : raiseToPage(agent, frame, found);
}

/** The frames of the open page that belong to a site: some show their form in one of the server that signs people in. */
export async function findFramesOf(agent: DockedBrowserAgent, siteUrl: string): Promise<FrameWay[]> {
  const frames = agent.lastReadFrames.filter(({ length }) => length > 0);
  const addresses = await Promise.all(frames.map((frame) => callInPage(agent, () => location.href, [], { frame })));
  return frames.filter((_frame, index) => {
    const address = addresses[index];
    return address?.ok && hasSameAccounts(address.value ?? "", siteUrl);
  });
}
