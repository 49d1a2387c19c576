import { z } from "zod";
import { entriesOf, withUnread } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { botOfWindow, runInMainWindow } from "#platform/windows/main-window.ts";
import type { AgentTab, WritableAgent } from "../core/contract.ts";
import { repairStoredTab } from "./stored-tab-repair.ts";
import type { TabFields } from "./tabs-contract.ts";

const key = "daravor_browser_tabs_v1";

const tabSchema: z.ZodType<AgentTab> = z.object({
  id: z.string(),
  url: z.string(),
  openedUrl: z.string().optional(),
  isOpenedByOwner: z.boolean().optional(),
  title: z.string(),
  partition: z.string(),
  companyEntityId: z.string().optional(),
  companyName: z.string().optional(),
  expectedAccount: z.string().optional(),
  isExpectedHere: z.boolean().optional(),
  signedInAccount: z.string().optional(),
  profileLabel: z.string().optional(),
  accountMatchStatus: z.enum(["matched", "mismatch", "unknown"]).optional(),
  mismatchReason: z.string().optional(),
  matchedWrongCompany: z.string().optional(),
  accepted: z.object({ account: z.string(), request: z.string() }).optional(),
  hasUnsavedFormState: z.boolean().optional(),
  userProtected: z.boolean().optional(),
  scrolled: z.object({ url: z.string(), top: z.number() }).optional(),
});
const openTabsSchema = z.object({ tabs: entriesOf(tabSchema), activeTabId: z.string() });
type OpenTabs = z.infer<typeof openTabsSchema>;

/** What the main window has open: the next start goes on with it. */
const mainWindowTabs = storedRecord<OpenTabs>({ key, schema: openTabsSchema, initial: { tabs: [], activeTabId: "" } });

/** A bot's own window works in tabs of its own, though the browser hands it a copy of what the studio's window keeps for itself. */
function ownKey(): string {
  const bot = botOfWindow();
  return bot === null ? key : `${key}_${bot}`;
}

/** Opens the tabs of the last time, and keeps those of now for the next. Gives back what ends that. */
export function keepTabs(agent: WritableAgent<TabFields>): () => void {
  // A reload goes on with the window's own tabs, whichever window is the main one.
  const ownTabs = windowStore.readJson(ownKey(), openTabsSchema);
  const { tabs, activeTabId } = ownTabs ?? (botOfWindow() === null ? mainWindowTabs.getState() : { tabs: [], activeTabId: "" });
  // All pages at once would start a browser for every company and account.
  agent.tabs = tabs.map((tab) => ({ ...repairStoredTab({ ...tab, url: tab.openedUrl ?? tab.url }, agent.isUrlKnown404), isAsleep: true }));
  const front = agent.tabs.find(({ id }) => id === activeTabId) ?? agent.tabs[0] ?? agent.addTab();
  void agent.switchTab(front.id);

  let isMainWindow = false;
  let kept = { tabs: agent.tabs, activeTabId: agent.activeTabId };
  const stops = [
    agent.subscribe(() => {
      if (agent.tabs !== kept.tabs || agent.activeTabId !== kept.activeTabId) keep();
    }),
    runInMainWindow(() => {
      isMainWindow = true;
      keep();
      return () => (isMainWindow = false);
    }),
  ];
  return () => stops.forEach((stop) => stop());

  function keep(): void {
    kept = { tabs: agent.tabs, activeTabId: agent.activeTabId };
    // The page that a tab was opened with is gone by then; its address isn't.
    const open = { ...kept, tabs: kept.tabs.filter(({ url }) => url && url !== "about:blank").map((tab) => ({ ...tab, adopt: undefined })) };
    windowStore.write(ownKey(), JSON.stringify(withUnread(open, ownTabs)));
    if (isMainWindow) mainWindowTabs.update(() => open);
  }
}
