import { Brain, Globe, KeyRound, ScrollText, Settings, type LucideIcon } from "lucide-react";
import { lazy, type ComponentType } from "react";
import type { RightDockTab } from "#platform/windows/dock-request.ts";

interface DockPanel {
  label: string;
  icon: LucideIcon;
  /** Loaded when its tab is first opened. The browser has none: it always stands, under the others. */
  Panel?: ComponentType;
}

/** The tabs of the dock, in their order. A request for any other is left alone. */
export const dockPanels: ReadonlyMap<RightDockTab, DockPanel> = new Map<RightDockTab, DockPanel>([
  ["screen", { label: "Browser", icon: Globe }],
  ["vault", { label: "Vault", icon: KeyRound, Panel: lazy(() => import("../vault/VaultPanel.tsx").then(as("VaultPanel"))) }],
  ["memory", { label: "Memory", icon: Brain, Panel: lazy(() => import("../records/MemoryPanel.tsx").then(as("MemoryPanel"))) }],
  ["log", { label: "Activity", icon: ScrollText, Panel: lazy(() => import("../records/ActivityPanel.tsx").then(as("ActivityPanel"))) }],
  ["settings", { label: "Settings", icon: Settings, Panel: lazy(() => import("../settings/SettingsPanel.tsx").then(as("SettingsPanel"))) }],
]);

/** The form in which `lazy` wants a component. */
function as<Name extends string>(name: Name) {
  return (module: Record<Name, ComponentType>) => ({ default: module[name] });
}
