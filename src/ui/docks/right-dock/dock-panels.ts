import { Brain, Cable, ClipboardCheck, CodeXml, Globe, History, KeyRound, ListChecks, Map as MapSign, MessagesSquare, Microscope, Rocket, ScrollText, Settings, ShieldCheck, type LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import { lazyPart } from "../../kit/lazy-part.ts";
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
 * `answer-dock-request.ts`; what it selects in the panel, in `follow-dock-requests.ts`.
 */
const rows: Record<DockTab, DockPanel> = {
  screen: { label: "Browser", icon: Globe, opensAs: "compact" },
  plans: {
    label: "Plans", icon: ListChecks, opensAs: "expanded",
    Panel: lazyPart(() => import("../../plans/workspace/PlansWorkspacePanel.tsx").then((module) => module.PlansWorkspacePanel)),
  },
  reviews: {
    label: "Reviews", icon: ClipboardCheck, opensAs: "expanded",
    Panel: lazyPart(() => import("../../plans/reviews/ArchitectReviewDock.tsx").then((module) => module.ArchitectReviewDock)),
  },
  bridge: { label: "Coding", icon: Cable, opensAs: "expanded", Panel: lazyPart(() => import("../bridge/BridgePanel.tsx").then((module) => module.BridgePanel)) },
  vault: { label: "Vault", icon: KeyRound, opensAs: "compact", Panel: lazyPart(() => import("../vault/VaultPanel.tsx").then((module) => module.VaultPanel)) },
  memory: { label: "Memory", icon: Brain, opensAs: "compact", Panel: lazyPart(() => import("../records/MemoryPanel.tsx").then((module) => module.MemoryPanel)) },
  log: { label: "Activity", icon: ScrollText, opensAs: "compact", Panel: lazyPart(() => import("../records/ActivityPanel.tsx").then((module) => module.ActivityPanel)) },
  checkpoints: {
    label: "Checkpoints", icon: History, opensAs: "expanded",
    Panel: lazyPart(() => import("../panels/checkpoints/CheckpointsPanel.tsx").then((module) => module.CheckpointsPanel)),
  },
  xray: { label: "X-Ray", icon: Microscope, opensAs: "expanded", Panel: lazyPart(() => import("../panels/xray/XRayPanel.tsx").then((module) => module.XRayPanel)) },
  settings: { label: "Settings", icon: Settings, opensAs: "expanded", Panel: lazyPart(() => import("../settings/SettingsPanel.tsx").then((module) => module.SettingsPanel)) },
  vyra_ide: {
    label: "Workbench", icon: CodeXml, opensAs: "expanded",
    Panel: lazyPart(() => {
      // The panel shows it a moment later, and it is large.
      import("../../projects/editor/CodeEditorPanel.tsx").catch(() => {});
      return import("../../projects/workbench/StudioWorkbenchPanel.tsx").then((module) => module.StudioWorkbenchPanel);
    }),
  },
  atlas: { label: "App", icon: MapSign, opensAs: "expanded", Panel: lazyPart(() => import("../app/AppPanel.tsx").then((module) => module.AppPanel)) },
  mission: {
    label: "Mission", icon: Rocket, opensAs: "expanded",
    Panel: lazyPart(() => import("../panels/mission/MissionControlPanel.tsx").then((module) => module.MissionControlPanel)),
  },
  system: {
    label: "Guard", icon: ShieldCheck, opensAs: "expanded",
    Panel: lazyPart(() => import("../panels/system-guard/SystemGuardPanel.tsx").then((module) => module.SystemGuardPanel)),
  },
  // Last, for it comes and goes with the program.
  platform: {
    label: "Program", icon: MessagesSquare, opensAs: "expanded",
    Panel: lazyPart(() => import("./ProgramPanel.tsx").then((module) => module.ProgramPanel)),
  },
};

/** The tabs that can be opened. */
export const dockPanels = new Map(Object.entries(rows)) as ReadonlyMap<DockTab, DockPanel>;

export function isDockTab(name: unknown): name is DockTab {
  return typeof name === "string" && Object.hasOwn(rows, name);
}
