import { Brain, Globe, KeyRound, ScrollText, Settings, type LucideIcon } from "lucide-react";
import { lazy, type ComponentType } from "react";
import type { DockTab } from "./dock-state.ts";

interface DockPanel {
  label: string;
  icon: LucideIcon;
  /** How wide a closed dock opens for it. */
  opensAs: "compact" | "expanded";
  /** Loaded when its tab is first opened. The browser has none: it always stands, under the others. */
  Panel?: ComponentType;
}

/**
 * A row for each tab, in the order of the bar. What a request says beyond the tab's name is read in
 * `answer-dock-request.ts`.
 */
const rows: Record<DockTab, DockPanel | null> = {
  screen: { label: "Browser", icon: Globe, opensAs: "compact" },
  vault: { label: "Vault", icon: KeyRound, opensAs: "compact", Panel: lazy(() => import("../vault/VaultPanel.tsx").then(as("VaultPanel"))) },
  memory: { label: "Memory", icon: Brain, opensAs: "compact", Panel: lazy(() => import("../records/MemoryPanel.tsx").then(as("MemoryPanel"))) },
  log: { label: "Activity", icon: ScrollText, opensAs: "compact", Panel: lazy(() => import("../records/ActivityPanel.tsx").then(as("ActivityPanel"))) },
  settings: { label: "Settings", icon: Settings, opensAs: "expanded", Panel: lazy(() => import("../settings/SettingsPanel.tsx").then(as("SettingsPanel"))) },
  // Not built yet. A request for one of these is left alone.
  vyra_ide: null,
  mission: null,
  system: null,
  atlas: null,
  plans: null,
  reviews: null,
  checkpoints: null,
  xray: null,
  bridge: null,
  platform: null,
};

/** The tabs that can be opened. */
export const dockPanels: ReadonlyMap<DockTab, DockPanel> = new Map(
  Object.entries(rows).flatMap(([tab, panel]) => (panel ? [[tab as DockTab, panel]] : [])),
);

export function isDockTab(name: unknown): name is DockTab {
  return typeof name === "string" && Object.hasOwn(rows, name);
}

/** The form in which `lazy` wants a component. */
function as<Name extends string>(name: Name) {
  return (module: Record<Name, ComponentType>) => ({ default: module[name] });
}
