import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { doEach } from "./do-each.ts";
import { haltTurn } from "./halt-turn.ts";
import { turnState } from "../turn-state.ts";

/** The Stop button: ends everything that runs, also when nothing does. */
export function stopAllActivity(): void {
  haltTurn("ui_stop_button");
  doEach(takeBackBrowser, stopPlatform, () => localModelHost.unloadIdleOllamaModelsNow());
}

/** Also for a task that is resumed: only a page that wants to see a human stays with the owner. */
export function takeBackBrowser(): void {
  const isWithOwner = dockedBrowserAgent.getState().controlMode === "user";
  if (isWithOwner && !dockedBrowserAgent.isWebviewChallengeScreen()) dockedBrowserAgent.setControlMode("agent");
}

/** The coding program that the owner has written to stops as well. */
export async function stopPlatform(): Promise<void> {
  const { platformProgress } = turnState.getState();
  const awaited = platformProgress?.isStopped ? null : platformProgress;
  const id = awaited?.platformId ?? directPlatformRelay.getActiveDirectPlatform()?.id;
  if (awaited) turnState.patch({ platformProgress: { ...awaited, focus: `Stopped ${awaited.shortName}`, isStopped: true } });
  if (id) await directPlatformRelay.stopDirectPlatformGeneration({ id });
}
