/** A new tab is a name here and a row in `dock-panels.ts`. */
export type RightDockTab =
  | "screen"
  | "vyra_ide"
  | "code"
  | "mission"
  | "system"
  | "atlas"
  | "plans"
  | "reviews"
  | "checkpoints"
  | "xray"
  | "settings"
  | "vault"
  | "memory"
  | "log"
  | "bridge"
  | "platform";

/** What the right dock is to show: a tab, or a tab with what to select in it. */
export type RightDockOpenRequest =
  | RightDockTab
  | {
      tab?: RightDockTab;
      /** With "vyra_ide": "code", "plans_reviews" or "diffs". With "xray": "tokens", "binary" or "mcp". */
      subTab?: string;
      planId?: string;
      /** With a plan of another company than the one on screen. */
      companyEntityId?: string;
      version?: number;
      openFourPlans?: boolean;
      reviewId?: string;
      /** With "platform": the coding program, as "platform:cursor". */
      platformId?: string;
      /** Puts the browser beside the coding program. */
      forceSplit?: boolean;
      /** "off" ends that. */
      splitMode?: string;
      /** Asks for the browser without taking the dock away from a coding program, or a panel in which the owner writes. */
      preferSplitIfPlatformActive?: boolean;
      autoScanWeb?: boolean;
      /** Marks a request for the avatar stage, which the dock leaves alone. */
      stageViewMode?: unknown;
    };
