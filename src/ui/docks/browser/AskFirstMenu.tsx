/*
 * A quiet button names the autonomy in force for the active chat, and its menu changes it. A lease
 * for some sites goes before the gear: while one runs, the button tells until when, and neither
 * gear is checked. Picking a gear goes through shift, which tells the agent and then saves the
 * setting, while the third entry only opens the dialog for choosing sites.
 */
import { Shield, ShieldCheck, Timer } from "lucide-react";
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import type { ButtonSize } from "../../kit/controls/button-look.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { FreeSitesDialog } from "./FreeSitesDialog.tsx";

/** Says whether the agent asks before it clicks, types and signs in, and changes that. */
export function AskFirstMenu({ size }: { size?: ButtonSize }) {
  const [isChoosingSites, setIsChoosingSites] = useState(false);
  // The picked values are dropped. The call is here so that the menu renders again when one of
  // them changes, as the lease and the safe mode below are read from the agent itself.
  useBrowserAgent(({ safeMode, fullAutoLease }) => ({ safeMode, fullAutoLease }));
  // What was set free for one chat isn't free in the next.
  const sessionId = useServiceState(chatStore, ({ activeSessionId }) => activeSessionId);
  const lease = dockedBrowserAgent.getActiveFullAutoLease(sessionId);
  // With a lease this is false whatever the safe mode says, so of the three entries only the one
  // for sites is checked.
  const asksFirst = !lease && dockedBrowserAgent.isSafeModeInForce(sessionId);
  const sites = lease?.allowedOrigins.join(", ");
  return (
    <>
      <Menu
        trigger={
          <Button
            size={size}
            kind="quiet"
            icon={lease ? Timer : asksFirst ? ShieldCheck : Shield}
            className="text-label [&_.lucide]:size-3.5"
          >
            {/* In a narrow dock, its strip needs the room to say what happens. */}
            <span className={size === "small" ? "@max-[30rem]:sr-only" : undefined}>
              {lease ? `Free until ${timeOf(lease.expiresAt)}` : asksFirst ? "Asks first" : "Acts freely"}
            </span>
          </Button>
        }
        entries={[
          { label: "Ask before it clicks, types or signs in", isChecked: asksFirst, onSelect: () => void shift("guarded") },
          { label: "Act without asking", isChecked: !asksFirst && !lease, onSelect: () => void shift("autonomous_standard") },
          {
            label: sites ? `Act freely on ${sites}` : "Act freely on some sites, for a while…",
            isChecked: lease !== null,
            onSelect: () => setIsChoosingSites(true),
          },
        ]}
      />
      <FreeSitesDialog isOpen={isChoosingSites} onClose={() => setIsChoosingSites(false)} />
    </>
  );
}

async function shift(autonomyGear: AppSettings["autonomyGear"]): Promise<void> {
  // The agent changes at once and doesn't wait for the settings to be saved.
  dockedBrowserAgent.setAutonomyGear(autonomyGear);
  const saved = await updateSettings((settings) => ({ ...settings, autonomyGear }));
  if (!saved.ok) showToast(saved.error, { tone: "failed" });
}

/**
 * An empty list of locales means the runtime's own. Minutes keep two digits, as in 9:05.
 */
function timeOf(timestamp: number): string {
  return new Date(timestamp).toLocaleTimeString([], { hour: "numeric", minute: "2-digit" });
}
