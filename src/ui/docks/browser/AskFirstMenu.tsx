import { Shield, ShieldCheck } from "lucide-react";
import type { AppSettings } from "#settings/app-settings.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import type { ButtonSize } from "../../kit/controls/button-look.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Says whether the agent asks before it clicks, types and signs in, and changes that. */
export function AskFirstMenu({ size }: { size?: ButtonSize }) {
  const gear = useServiceState(currentSettings, ({ autonomyGear }) => autonomyGear);
  const asksFirst = gear === "guarded";
  return (
    <Menu
      trigger={
        <Button size={size} kind="quiet" icon={asksFirst ? ShieldCheck : Shield} className="text-label [&_.lucide]:size-3.5">
          {asksFirst ? "Asks first" : "Acts freely"}
        </Button>
      }
      entries={[
        { label: "Ask before it clicks, types or signs in", isChecked: asksFirst, onSelect: () => void shift("guarded") },
        { label: "Act without asking", isChecked: !asksFirst, onSelect: () => void shift("autonomous_standard") },
      ]}
    />
  );
}

async function shift(autonomyGear: AppSettings["autonomyGear"]): Promise<void> {
  const saved = await updateSettings((settings) => ({ ...settings, autonomyGear }));
  if (!saved.ok) showToast(saved.error, { tone: "failed" });
}
