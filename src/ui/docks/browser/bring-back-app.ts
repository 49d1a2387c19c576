import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { tabsOfActiveCompany } from "#agent/browser/accounts/company-tabs.ts";
import { isAgentAtWork } from "#agent/browser/tabs/front-tab.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import { folderOfApp, laterFolderAt, noteFolderOfApp } from "#workbench/card-context/app-folders.ts";

/** One that ends as soon as it is shown isn't started over and over. */
const startAgainMs = 60_000;
const triedAt = new Map<string, number>();

/** The pages whose servers are being started by themselves. */
export const comingPages = observable<readonly string[]>([]);

/** Many servers want the same port: in the tab of the project on screen, another one's app may answer by now. */
export async function showsOtherApp(tabId: string, url: string): Promise<boolean> {
  const isOfProject = !isAgentAtWork(dockedBrowserAgent) && tabsOfActiveCompany(dockedBrowserAgent).some(({ id }) => id === tabId);
  const cwd = isOfProject && laterFolderAt(url);
  const server = cwd && (await getShellBridge()?.qaManageDevServer?.({ action: "status", cwd }).catch(() => null));
  return Boolean(server && server.running && server.url && new URL(server.url).port === new URL(url).port);
}

/** Starts the server of the owner's own page. Gives the address at which it stands by then, or why it doesn't. */
export async function bringBackApp(url: string): Promise<{ url: string } | { error: string }> {
  const { port, pathname, search, hash } = new URL(url);
  const cwd = folderOfApp(url);
  const start = (at: { portHint?: number }) => getShellBridge()?.qaManageDevServer?.({ action: "start", cwd, ...at }).catch(asFailure);
  const first = await start({ portHint: Number(port) });
  const started = first && "isPortTaken" in first && first.isPortTaken ? await start({}) : first;
  if (started?.ok && "url" in started && started.url) {
    noteFolderOfApp(started.url, cwd);
    return { url: new URL(pathname + search + hash, started.url).href };
  }
  return { error: started?.error ?? "That needs the studio's program on this computer." };
}

/** The same as soon as he sees that it is gone. Null where that is for him to say: in Safe Mode, or when it has just ended again. */
export async function bringBackUnasked(url: string): Promise<string | null> {
  const folder = folderOfApp(url);
  const isTried = performance.now() - (triedAt.get(folder) ?? -Infinity) < startAgainMs;
  // The agent starts by itself what it needs.
  if (isTried || isAgentAtWork(dockedBrowserAgent) || dockedBrowserAgent.isSafeModeInForce()) return null;
  triedAt.set(folder, performance.now());
  comingPages.update((pages) => [...pages, url]);
  const back = await bringBackApp(url);
  comingPages.update((pages) => pages.filter((page) => page !== url));
  return "url" in back ? back.url : null;
}
