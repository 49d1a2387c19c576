import { Suspense, useState } from "react";
import { pairPagePath } from "#common/fleet/door-protocol.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { stopFromChat } from "#turn/stop/stop-elsewhere.ts";
import { ChatStage } from "#ui/bots/stage/place/ChatStage.tsx";
import { FloatingStage } from "#ui/bots/stage/place/FloatingStage.tsx";
import { ChatPanel } from "#ui/chat/panel/ChatPanel.tsx";
import { LeftSidebar } from "#ui/chat/sidebar/LeftSidebar.tsx";
import { SidebarRail } from "#ui/chat/sidebar/SidebarRail.tsx";
import { RightDock } from "#ui/docks/right-dock/RightDock.tsx";
import { ChatHeader } from "#ui/frame/ChatHeader.tsx";
import { MainFrame } from "#ui/frame/MainFrame.tsx";
import { RecoveryReminder } from "#ui/frame/RecoveryReminder.tsx";
import { SavingBanner } from "#ui/frame/SavingBanner.tsx";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { useToday } from "#ui/kit/hooks/use-today.ts";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import { QuestionCards, TaskNotices } from "./screens/ChatNotices.tsx";
import { BotMarketWindow } from "./screens/BotMarketWindow.tsx";
import { HostLostBanner } from "./screens/HostLostBanner.tsx";
import { KeyboardShortcuts } from "./screens/KeyboardShortcuts.tsx";
import { OfflineResilienceBanner } from "./screens/OfflineResilienceBanner.tsx";
import { ProjectsWindow } from "./screens/ProjectsWindow.tsx";
import { openNewChat } from "./open-new-chat.ts";

const BotWindow = lazyPart(() => import("./screens/BotWindow.tsx").then((module) => module.BotWindow));
const PairPage = lazyPart(() => import("#ui/devices/phone/PairPage.tsx").then((module) => module.PairPage));
const FleetBanner = lazyPart(() => import("#ui/devices/fleet/FleetBanner.tsx").then((module) => module.FleetBanner));
const PushInstallDialog = lazyPart(() => import("#ui/devices/install/PushInstallDialog.tsx").then((module) => module.PushInstallDialog));
const UrgentCallerBanner = lazyPart(() => import("#ui/devices/UrgentCallerBanner.tsx").then((module) => module.UrgentCallerBanner));
const FirstStart = lazyPart(() => import("./screens/FirstStart.tsx").then((module) => module.FirstStart));

export function AppRoot() {
  // What says "today", or only the time of a moment, says the day from tomorrow on.
  useToday();
  const isFirstStart = useServiceState(currentSettings, (settings) => !settings.hasCompletedOnboarding && !isPairedPhone());
  // Only the chats tell an owner who comes with another browser from a new one.
  const isLoading = useServiceState(chatStore, (chats) => chats.isLoading);
  const botId = botOfWindow();
  const [isAlone, setIsAlone] = useState(false);
  const isNewDevice = isFirstStart && !isAlone && getShellBridge() === null;
  if (location.pathname === pairPagePath || isNewDevice) {
    return (
      <Suspense>
        <PairPage {...(isNewDevice && { onSkip: () => setIsAlone(true) })} />
      </Suspense>
    );
  }
  return (
    <div className="flex h-dvh flex-col">
      <HostLostBanner />
      <SavingBanner />
      {!isFirstStart && botId === null && <RecoveryReminder />}
      {!isFirstStart && botId === null && <Studio />}
      {!isFirstStart && botId !== null && (
        <Suspense>
          <BotWindow botId={botId} />
        </Suspense>
      )}
      {isFirstStart && !isLoading && (
        <Suspense>
          <FirstStart />
        </Suspense>
      )}
    </div>
  );
}

function Studio() {
  return (
    <>
      <OfflineResilienceBanner />
      <Suspense>
        <FleetBanner />
        <UrgentCallerBanner />
        <PushInstallDialog />
      </Suspense>
      <MainFrame
        sidebar={<LeftSidebar onNewChat={openNewChat} />}
        sidebarRail={<SidebarRail onNewChat={openNewChat} />}
        header={<ChatHeader />}
        chat={
          <>
            <TaskNotices />
            <ChatStage />
            <ChatPanel onSend={(...message) => void sendChatMessage(...message)} onStop={stopFromChat}>
              <QuestionCards />
            </ChatPanel>
          </>
        }
        dock={<RightDock />}
      />
      <FloatingStage />
      <KeyboardShortcuts />
      <ProjectsWindow />
      <BotMarketWindow />
    </>
  );
}
