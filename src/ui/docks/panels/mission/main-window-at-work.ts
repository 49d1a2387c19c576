import { tabsOfActiveCompany } from "#agent/browser/accounts/company-tabs.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pageOnScreen } from "#agent/browser/tabs/page-on-screen.ts";
import { observable } from "#platform/state/observable.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";

const { clientContext } = missionControlService;

/** What a window without a browser of its own shows as the page at hand. */
export const pageOfMainWindow = observable<string>("");

/** The page in front may still be another company's. */
export function pageOfCompany(): string {
  const state = dockedBrowserAgent.getState();
  const tabs = tabsOfActiveCompany(dockedBrowserAgent);
  const shownId = state.ownersTabId || state.activeTabId;
  return tabs.some(({ id }) => id === shownId) ? pageOnScreen(state).url : (tabs.at(-1)?.url ?? "");
}

/** Tells mission control in windows of their own. Gives back what ends that. */
export function tellMissionWindows(): () => void {
  let told = "";
  const tell = () => {
    const context = clientContext.getState();
    const atWork = {
      type: "at_work" as const,
      pageUrl: pageOfCompany(),
      context: context && {
        sessionCost: { sessionUsd: context.sessionCost.sessionUsd, activeModel: context.sessionCost.activeModel },
        swarmBots: context.swarmBots.map(({ name, status, activeSection, progressPct }) => ({ name, status, activeSection, progressPct })),
      },
    };
    const text = JSON.stringify(atWork);
    if (text === told) return;
    told = text;
    sendBroadcast("daravor_mission", atWork);
  };
  const tellAnew = () => {
    told = "";
    tell();
  };
  const stops = [
    onBroadcast("daravor_mission", ({ type }) => void (type === "opened" && tellAnew())),
    dockedBrowserAgent.subscribe(tell),
    clientContext.subscribe(tell),
  ];
  tell();
  return () => stops.forEach((stop) => stop());
}

/** For a window beside the studio. Gives back what ends it. */
export function followMainWindow(): () => void {
  const stop = onBroadcast("daravor_mission", (message) => {
    if (message.type !== "at_work") return;
    pageOfMainWindow.update(message.pageUrl);
    clientContext.update(message.context);
  });
  sendBroadcast("daravor_mission", { type: "opened" });
  return stop;
}
