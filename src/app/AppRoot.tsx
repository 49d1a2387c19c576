/*
 * Decides which screen a window shows: pairing, the first questions, a single bot or the whole
 * studio. The choice follows from the address, the settings, the shell bridge and the bot that the
 * window belongs to. Larger screens come through dynamic imports, so the frame can stand before
 * they are there.
 */
import { Suspense, useState } from "react";
import { pairPagePath } from "#common/fleet/door-names.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { laterPart, onceStudioRuns } from "#platform/later-part.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { ChatPanel } from "#ui/chat/panel/ChatPanel.tsx";
import { LeftSidebar } from "#ui/chat/sidebar/LeftSidebar.tsx";
import { SidebarRail } from "#ui/chat/sidebar/SidebarRail.tsx";
import { ChatHeader } from "#ui/frame/ChatHeader.tsx";
import { MainFrame } from "#ui/frame/MainFrame.tsx";
import { SavingBanner } from "#ui/frame/SavingBanner.tsx";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { useToday } from "#ui/kit/hooks/use-today.ts";
import { HostLostNote } from "#ui/kit/layout/HostLostNote.tsx";
import { laterScreen } from "#ui/kit/later-screen.tsx";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import { HostLostBanner } from "./screens/HostLostBanner.tsx";
import { KeyboardShortcuts } from "./screens/KeyboardShortcuts.tsx";
import { openNewChat } from "./open-new-chat.ts";

/**
 * The import waits for onceStudioRuns, and the component is then picked from the module by name.
 * The same goes for the two below, and all three are rendered inside Suspense, which covers the
 * wait.
 */
const BotWindow = lazyPart(() => onceStudioRuns(() => import("./screens/BotWindow.tsx")).then((module) => module.BotWindow));
const PairPage = lazyPart(() => onceStudioRuns(() => import("#ui/devices/phone/PairPage.tsx")).then((module) => module.PairPage));
const FirstStart = lazyPart(() => onceStudioRuns(() => import("./screens/FirstStart.tsx")).then((module) => module.FirstStart));

/**
 * The six screens below share this one module. The import can be called for each of them, since
 * the module is evaluated only once.
 */
const laterScreens = () => import("./screens/later-screens.tsx");
const Banners = laterScreen(async () => (await laterScreens()).Banners);
const RecoveryReminder = laterScreen(async () => (await laterScreens()).RecoveryReminder);
const ChatNotices = laterScreen(async () => (await laterScreens()).ChatNotices);
const QuestionCards = laterScreen(async () => (await laterScreens()).QuestionCards);
const RightDock = laterScreen(async () => (await laterScreens()).RightDock, <HostLostNote />);
const OtherWindows = laterScreen(async () => (await laterScreens()).OtherWindows);

/**
 * The code for stopping is reached through this handle, at the stop button.
 */
const stopping = laterPart(() => import("#turn/stop/stop-elsewhere.ts"));

export function AppRoot() {
  // What says "today", or only the time of a moment, says the day from tomorrow on.
  useToday();
  // A paired phone is never at its first start, even where its own settings say that onboarding is
  // not completed.
  const isFirstStart = useServiceState(currentSettings, (settings) => !settings.hasCompletedOnboarding && !isPairedPhone());
  // Only the chats tell an owner who comes with another browser from a new one.
  const isLoading = useServiceState(chatStore, (chats) => chats.isLoading);
  const botId = botOfWindow();
  // Kept only in memory: after a reload, a device that is still new is asked to pair again.
  const [isAlone, setIsAlone] = useState(false);
  // A first start without a shell bridge is taken for a new device, until its user chooses to go
  // on alone.
  const isNewDevice = isFirstStart && !isAlone && getShellBridge() === null;
  // This return has to stay below all hooks, as React needs them in the same order on each render.
  // On the pairing address the page shows whatever the other values are.
  if (location.pathname === pairPagePath || isNewDevice) {
    return (
      <Suspense>
        <PairPage {...(isNewDevice && { onSkip: () => setIsAlone(true) })} />
      </Suspense>
    );
  }
  // Once onboarding is completed, a null botId gives the studio and any other the window of that
  // bot. During a first start, nothing but the two banners shows while the chats load, so the
  // first questions don't flash up before it is known who comes.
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
  // Sending and stopping are both started without waiting, and "void" marks that their promises
  // are left alone here.
  return (
    <>
      <Banners />
      <MainFrame
        sidebar={<LeftSidebar onNewChat={openNewChat} />}
        sidebarRail={<SidebarRail onNewChat={openNewChat} />}
        header={<ChatHeader />}
        chat={
          <>
            <ChatNotices />
            <ChatPanel onSend={(...message) => void sendChatMessage(...message)} onStop={() => void stopping.use(({ stopFromChat }) => stopFromChat())}>
              <QuestionCards />
            </ChatPanel>
          </>
        }
        dock={<RightDock />}
      />
      <KeyboardShortcuts />
      <OtherWindows />
    </>
  );
}
