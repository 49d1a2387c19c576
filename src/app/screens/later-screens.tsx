/*
 * Gathers the parts that the first screen can do without into one module, so that they load
 * together. It holds no state: each part reads its own stores and decides for itself whether it
 * shows anything. The three groups below differ in where the frame places them.
 */
import { Suspense } from "react";
import { ChatStage } from "#ui/bots/stage/place/ChatStage.tsx";
import { FloatingStage } from "#ui/bots/stage/place/FloatingStage.tsx";
import { FleetBanner } from "#ui/devices/fleet/FleetBanner.tsx";
import { PushInstallDialog } from "#ui/devices/install/PushInstallDialog.tsx";
import { UrgentCallerBanner } from "#ui/devices/UrgentCallerBanner.tsx";
import { BotMarketWindow } from "./BotMarketWindow.tsx";
import { TaskNotices } from "./ChatNotices.tsx";
import { OfflineResilienceBanner } from "./OfflineResilienceBanner.tsx";
import { ProjectsWindow } from "./ProjectsWindow.tsx";

// What comes to the frame, the chats and the text field a moment later.
export { RightDock } from "#ui/docks/right-dock/RightDock.tsx";
export { RecoveryReminder } from "#ui/frame/RecoveryReminder.tsx";
export { QuestionCards } from "./ChatNotices.tsx";

/**
 * One boundary for all four: while one of them still loads, the others wait with it, and the frame
 * around them stays.
 */
export function Banners() {
  return (
    <Suspense>
      <OfflineResilienceBanner />
      <FleetBanner />
      <UrgentCallerBanner />
      <PushInstallDialog />
    </Suspense>
  );
}

/** Above the messages. */
export function ChatNotices() {
  // No boundary here, so a part that has to load is caught by the nearest one above the caller.
  return (
    <>
      <TaskNotices />
      <ChatStage />
    </>
  );
}

/** Over all else. */
export function OtherWindows() {
  // The projects window brings a boundary of its own and draws nothing while closed.
  return (
    <>
      <FloatingStage />
      <ProjectsWindow />
      <BotMarketWindow />
    </>
  );
}
