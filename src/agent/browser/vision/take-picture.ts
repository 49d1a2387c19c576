import { checkChallengeWallPause } from "#common/net/challenge-wall.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { hideSecrets } from "./hide-secrets.ts";

const longestCaptureMs = 4500;
/** Less than this is no picture. */
const shortestPicture = 250;

/** The page in front as a data address, with secrets made unreadable; "" when there is none in time. */
export async function takePicture(agent: DockedBrowserAgent): Promise<string> {
  // It draws nothing until that is answered.
  if (agent.pageDialogs.has(agent.activeTabId)) return "";
  const mayTouch = !isChallengeWall(agent);
  // It may have gained frames since it was read, and the marks have to fit.
  if (mayTouch) await agent.refreshPageFacts();
  const secrets = mayTouch ? await hideSecrets(agent) : null;
  const dataUrl = await captureInTime(agent);
  await secrets?.show();
  return dataUrl.startsWith("data:image/") && dataUrl.length > shortestPicture ? dataUrl : "";
}

/** "" when the page gives none while its secrets are still hidden. */
export function captureInTime(agent: DockedBrowserAgent): Promise<string> {
  return Promise.race([capturePage(agent).catch(() => ""), new Promise<string>((resolve) => setTimeout(resolve, longestCaptureMs, ""))]);
}

/** A page that does nothing but look for a person: nothing may touch it, and it has no secrets. */
export function isChallengeWall(agent: DockedBrowserAgent): boolean {
  const view = agent.viewMode === "chrome" ? null : agent.getActiveWebview();
  const [url, title] = view ? [view.getURL(), view.getTitle()] : [agent.currentUrl, agent.currentTitle];
  return checkChallengeWallPause({ url, title, bodyText: "", isFullPageChallenge: false, hasEmbeddedTurnstile: false }).isFullChallengeWall;
}

/** As the page is drawn now, secrets included. */
export async function capturePage(agent: DockedBrowserAgent, format: "png" | "jpeg" = "png"): Promise<string> {
  if (agent.viewMode !== "chrome") return (await agent.getActiveWebview()?.capturePage(format))?.toDataURL() ?? "";
  const reply = await getShellBridge()?.captureRealChromeScreenshot?.({ format });
  return reply?.ok ? reply.dataUrl : "";
}
