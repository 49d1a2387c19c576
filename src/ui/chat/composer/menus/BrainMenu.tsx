import { ChevronDown } from "lucide-react";
import { chosenExecutionMode, setExecutionMode, type ExecutionMode } from "#conversation/limits/execution-mode.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { answerWith } from "../../../docks/settings/providers/provider-changes.ts";
import { openSettingsTab } from "../../../docks/settings/settings-view.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import type { MenuEntry } from "../../../kit/overlays/menu-entries.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { needsProviderKey } from "../../start/needs-provider-key.ts";
import { focusComposer } from "../focus-composer.ts";
import { modelChoices, type ModelChoice } from "./model-choices.ts";

/** Says which model answers, and lets the owner take another, or let it only plan. */
export function BrainMenu() {
  const settings = useServiceState(currentSettings);
  const installed = useServiceState(localModelHost, (host) => (host.ollamaOnline ? host.installedOllamaModels : []));
  const mode = useServiceState(chosenExecutionMode);
  const { cloud, local } = modelChoices(settings, installed);
  const model = needsProviderKey(settings) ? null : settings.activeModel;
  return (
    <Menu
      trigger={
        <Button kind="quiet" aria-label={model ? `Model: ${model}` : undefined} className="min-w-0 shrink! text-label">
          <span className="truncate">{model ?? "No model"}</span>
          <ChevronDown aria-hidden className="-mr-1 size-3.5!" />
        </Button>
      }
      entries={[
        ...listOf("Models", cloud),
        ...listOf("On this computer", local),
        { label: "More models and keys…", onSelect: openModelSettings },
        "line",
        { label: "Act", isChecked: mode === "act", onSelect: () => switchTo("act") },
        { label: "Plan only, change nothing", isChecked: mode === "plan", onSelect: () => switchTo("plan") },
      ]}
    />
  );
}

function listOf(heading: string, choices: readonly ModelChoice[]): MenuEntry[] {
  if (choices.length === 0) return [];
  const entries = choices.map(({ provider, model, label, isActive }) => {
    return { label, isChecked: isActive, onSelect: () => void take(provider, model) };
  });
  return [{ heading }, ...entries];
}

function switchTo(mode: ExecutionMode): void {
  setExecutionMode(mode);
  focusComposer();
}

async function take(provider: ModelChoice["provider"], model: string): Promise<void> {
  focusComposer();
  const saved = await answerWith(provider, model);
  if (!saved.ok) showToast(saved.error, { tone: "failed" });
}

function openModelSettings(): void {
  openSettingsTab("models");
  sendWindowEvent("daravor-open-right-dock", "settings");
}
