import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { clickControl, reachControl, type SignInControl } from "./reach-control.ts";

export const ownerHasBrowser = "The owner has taken the browser.";

/** Shows the owner what the agent does, and where. */
export function pointAt(agent: DockedBrowserAgent, { x, y }: { x: number; y: number }, label: string): void {
  // Real Chrome has its own window.
  const cursor = agent.viewMode === "chrome" ? null : { tabId: agent.activeTabId, x: Math.round(x), y: Math.round(y) };
  agent.showWork({ cursor, status: label });
}

export function pause(ms: number, upToMoreMs = 0): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms + Math.floor(Math.random() * upToMoreMs)));
}

/** Clicks a control of the sign-in form. Gives the reason when it could not. */
export async function pressControl(
  agent: DockedBrowserAgent,
  name: SignInControl,
  label: string,
  signal: AbortSignal,
): Promise<string | null> {
  const reached = await callInPage(agent, reachControl, [name]);
  signal.throwIfAborted();
  if (!reached.ok) return reached.error;
  if (!reached.value || "problem" in reached.value) return reached.value?.problem ?? "The page gave no answer.";
  pointAt(agent, reached.value, label);
  const isClicked = await agent.sendNativeTrustedClick(reached.value.x, reached.value.y, signal);
  signal.throwIfAborted();
  if (isClicked) return null;
  if (agent.controlMode === "user") return ownerHasBrowser;
  await callInPage(agent, clickControl, [name]);
  return null;
}
