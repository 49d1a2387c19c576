import { Bot, Hand, Plus, UserRoundPlus } from "lucide-react";
import type { WheelEvent } from "react";
import { accountProfileLabel } from "#agent/browser/accounts/account-email.ts";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { AllTabsMenu } from "./AllTabsMenu.tsx";
import { ChromeTabs } from "./ChromeTabs.tsx";
import { TabChip } from "./TabChip.tsx";
import { accountBadgeOf, companySigns, describeTab } from "./tab-texts.ts";

export interface TabRowProps {
  tabs: readonly AgentTab[];
  shownId: string;
  /** Where the agent works, which may be another one. */
  agentsId: string;
  onSelect: (id: string) => void;
  onClose: (id: string) => void;
  onNewTab: () => void;
}

/** More don't fit beside each other. */
const mostInView = 4;

/** It stands there with a single tab too: the page must not change its size when the agent opens a second one. */
export function TabRow(props: TabRowProps) {
  const { tabs, shownId, agentsId, onSelect, onClose, onNewTab } = props;
  const chromeTabCount = useBrowserAgent(({ realChromeTabs }) => realChromeTabs.length);
  const companyOf = companySigns(tabs);

  return (
    <div className="yields-to-keyboard flex shrink-0 items-center gap-1 border-b border-line px-2 py-1">
      <div onWheel={slideSideways} className="flex min-w-0 flex-1 scrollbar-none items-center gap-1 overflow-x-auto">
        <ul aria-label="Tabs" className="contents">
          {tabs.map((tab) => {
            const name = tab.title || tab.url || "New tab";
            const isMismatch = tab.accountMatchStatus === "mismatch";
            return (
              <TabChip
                key={tab.id}
                name={name}
                details={describeTab(tab)}
                isShown={tab.id === shownId}
                sign={
                  <>
                    {tab.id === agentsId && tab.id !== shownId && <Bot aria-label={`${BrandConfig.assistantName} works here`} className="ml-2 size-3.5 shrink-0" />}
                    {tab.userProtected && <Hand aria-label="User-Protected Tab" className="ml-2 size-3.5 shrink-0" />}
                  </>
                }
                account={accountBadgeOf(tab)}
                company={companyOf(tab)}
                action={isMismatch && tab.expectedAccount && <OpenInProfile tab={tab} expectedAccount={tab.expectedAccount} />}
                closeLabel="Close Tab"
                onSelect={() => onSelect(tab.id)}
                onClose={() => onClose(tab.id)}
              />
            );
          })}
        </ul>
        <ChromeTabs />
      </div>
      {tabs.length + chromeTabCount > mostInView && <AllTabsMenu {...props} />}
      <IconButton icon={Plus} label="New tab" onClick={onNewTab} />
    </div>
  );
}

function OpenInProfile({ tab, expectedAccount }: { tab: AgentTab; expectedAccount: string }) {
  return (
    <IconButton
      icon={UserRoundPlus}
      size="small"
      label={`Open in ${accountProfileLabel(expectedAccount) || expectedAccount} Profile (isolated session, keeps this tab as-is)`}
      onClick={() => dockedBrowserAgent.openTabInIsolatedProfile(tab.id, expectedAccount)}
    />
  );
}

/** Most mice have but one wheel. */
function slideSideways({ currentTarget, deltaX, deltaY }: WheelEvent): void {
  if (deltaX === 0) currentTarget.scrollLeft += deltaY;
}
