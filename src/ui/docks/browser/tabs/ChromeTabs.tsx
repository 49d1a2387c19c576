import { AppWindow } from "lucide-react";
import { useEffect } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isAgentAtWork } from "#agent/browser/tabs/front-tab.ts";
import type { RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { TabChip } from "./TabChip.tsx";
import { chromeBadgeOf, describeChromeTab } from "./tab-texts.ts";

const agent = dockedBrowserAgent;
const refreshMs = 3000;

/** The tabs of the owner's own Chrome, behind those of the dock. Nothing while it has none. */
export function ChromeTabs() {
  const { tabs, isInChrome } = useBrowserAgent((state) => ({
    tabs: state.realChromeTabs,
    isInChrome: state.viewMode === "chrome",
  }));
  const isOpen = tabs.length > 0;
  // After a reload, they are open already.
  useEffect(() => void agent.refreshRealChromeTabs(), []);
  useEffect(() => {
    if (!isOpen) return;
    // The owner goes on in his windows, which tell nobody.
    const timer = setInterval(() => {
      if (!document.hidden) void agent.refreshRealChromeTabs();
    }, refreshMs);
    return () => clearInterval(timer);
  }, [isOpen]);

  if (!isOpen) return null;
  return (
    <>
      <span className="flex shrink-0 border-l border-line-strong pl-1">
        <Menu
          trigger={<IconButton icon={AppWindow} label="Your Chrome" size="small" />}
          entries={[
            { label: "Its developer tools", isDisabled: !isInChrome, onSelect: () => void agent.toggleDevToolsPanel().then(showToast) },
            { label: "Close its windows", isDangerous: true, onSelect: () => void agent.closeRealChromeWindow() },
          ]}
        />
      </span>
      <ul aria-label="Tabs in your Chrome" className="contents">
        {tabs.map((tab) => (
          <TabChip
            key={`${tab.profileKey} ${tab.targetId}`}
            name={tab.title || tab.url}
            details={describeChromeTab(tab)}
            isShown={isInChrome && tab.isActive}
            account={chromeBadgeOf(tab)}
            closeLabel="Close this Real Chrome tab"
            onSelect={() => void activateChromeTab(tab)}
            onClose={() => void closeChromeTab(tab)}
          />
        ))}
      </ul>
    </>
  );
}

export async function activateChromeTab({ targetId, profileKey }: RealChromeTab): Promise<void> {
  // The agent follows to the tab in front: its next click would land there.
  if (isAgentAtWork(agent)) return showToast(`${BrandConfig.assistantName} is at work. Take control first, then go to this tab.`);
  const isActivated = await agent.activateRealChromeTab(targetId, profileKey);
  if (!isActivated) showToast(agent.realChromeProblem || "This tab did not come to the front.", { tone: "failed" });
}

async function closeChromeTab({ targetId, profileKey }: RealChromeTab): Promise<void> {
  await agent.closeRealChromeTab(targetId, profileKey);
  await agent.refreshRealChromeTabs();
}
