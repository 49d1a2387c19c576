import { ListChecks, Shield, ShieldCheck, Timer } from "lucide-react";
import { Suspense, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import { chosenExecutionMode, setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { clock } from "../../../kit/dates.ts";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../../kit/lazy-part.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { focusComposer } from "../focus-composer.ts";

const FreeSitesDialog = lazyPart(() => import("./FreeSitesDialog.tsx").then((module) => module.FreeSitesDialog));

/** Says what the agent does without asking, and changes that. Whatever is chosen, it asks before it deletes. */
export function FreedomMenu() {
  const [isChoosingSites, setIsChoosingSites] = useState(false);
  useBrowserAgent(({ safeMode, fullAutoLease }) => ({ safeMode, fullAutoLease }));
  const isPlanning = useServiceState(chosenExecutionMode) === "plan";
  // What was set free for one chat isn't free in the next.
  const sessionId = useServiceState(chatStore, ({ activeSessionId }) => activeSessionId);
  const lease = dockedBrowserAgent.getActiveFullAutoLease(sessionId);
  const asksFirst = !lease && dockedBrowserAgent.isSafeModeInForce(sessionId);
  const sites = lease?.allowedOrigins.map(shownAddress).join(", ");
  const { icon, label } = isPlanning ? { icon: ListChecks, label: "Only plans" }
    : lease ? { icon: Timer, label: `Asks less until ${clock.format(lease.expiresAt)}` }
    : asksFirst ? { icon: ShieldCheck, label: "Asks first" }
    : { icon: Shield, label: "Asks when it matters" };
  return (
    <>
      <Menu
        trigger={
          <Button kind="quiet" icon={icon} title={label} className="text-label [&_.lucide]:size-3.5">
            {/* The model's name needs the room, and more of it beside both Stop and Send. */}
            <span className="[@container_(width<380px)]:sr-only group-has-[.lucide-square]/bar:group-has-[.lucide-arrow-up]/bar:[@container_(width<420px)]:sr-only">{label}</span>
          </Button>
        }
        entries={[
          { label: "Only plan, change nothing", isChecked: isPlanning, onSelect: () => choosePlanning() },
          {
            label: "Ask before it clicks, types or signs in",
            isChecked: !isPlanning && asksFirst,
            onSelect: () => void shift("guarded"),
          },
          {
            label: "Ask only when it matters, as before deleting",
            isChecked: !isPlanning && !asksFirst && !lease,
            onSelect: () => void shift("autonomous_standard"),
          },
          // Its computer does the work, where other sites are open.
          ...(isPairedPhone() ? [] : [{
            label: sites ? `Ask less on ${sites}` : "Ask less on some sites, for a while…",
            isChecked: !isPlanning && lease !== null,
            onSelect: () => setIsChoosingSites(true),
          }]),
        ]}
      />
      {isChoosingSites && <Suspense><FreeSitesDialog isOpen onClose={() => setIsChoosingSites(false)} /></Suspense>}
    </>
  );
}

function choosePlanning(): void {
  setExecutionMode("plan");
  focusComposer();
}

async function shift(autonomyGear: AppSettings["autonomyGear"]): Promise<void> {
  setExecutionMode("act");
  dockedBrowserAgent.setAutonomyGear(autonomyGear);
  const saved = await updateSettings((settings) => ({ ...settings, autonomyGear }));
  if (!saved.ok) showToast(saved.error, { tone: "failed" });
}
