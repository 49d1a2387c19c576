// What comes to the header a moment later.
export { QuickSwitcherMenu } from "../bots/QuickSwitcherMenu.tsx";
export { TabletTopBar } from "../chat/mobile/TabletTopBar.tsx";
export { HomeProjectChoice } from "../phone/HomeProjectChoice.tsx";
export { ProjectChoice } from "./ProjectChoice.tsx";
export { SpendPill } from "./SpendPill.tsx";
