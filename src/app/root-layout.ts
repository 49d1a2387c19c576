import { observable } from "#platform/state/observable.ts";
import type { RightDockTab } from "#platform/windows/dock-request.ts";

export interface RootLayout {
  /** What the right dock shows. */
  rightDockTab: RightDockTab;
  /** Null while the bot market is closed. */
  botMarketTab: string | null;
}

/** What stands open in this window. */
export const rootLayout = observable<RootLayout>({ rightDockTab: "screen", botMarketTab: null });
