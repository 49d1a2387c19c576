import { chatStore } from "#conversation/session/chat-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { deleteChatSession, renameChatSession } from "#turn/sessions/manage-chats.ts";
import { stopAllActivity } from "#turn/stop/stop-all-activity.ts";
import { ChatPanel } from "#ui/chat/panel/ChatPanel.tsx";
import { ConversationList } from "#ui/chat/sidebar/ConversationList.tsx";
import { RightDock } from "#ui/docks/right-dock/RightDock.tsx";
import { ChatHeader } from "#ui/frame/ChatHeader.tsx";
import { MainFrame } from "#ui/frame/MainFrame.tsx";
import { Sidebar, SidebarRail } from "#ui/frame/Sidebar.tsx";
import { QuestionCards, TaskNotices } from "./screens/ChatNotices.tsx";
import { HostLostBanner } from "./screens/HostLostBanner.tsx";
import { KeyboardShortcuts } from "./screens/KeyboardShortcuts.tsx";
import { OfflineResilienceBanner } from "./screens/OfflineResilienceBanner.tsx";
import { openNewChat } from "./open-new-chat.ts";

export function AppRoot() {
  return (
    <div className="flex h-dvh flex-col">
      <HostLostBanner />
      <OfflineResilienceBanner />
      <MainFrame
        sidebar={
          <Sidebar>
            <ConversationList
              onNewChat={openNewChat}
              onOpen={chatStore.setActiveSession}
              onRename={renameChatSession}
              onDelete={deleteChatSession}
            />
          </Sidebar>
        }
        sidebarRail={<SidebarRail />}
        header={<ChatHeader />}
        chat={
          <>
            <TaskNotices />
            <ChatPanel onSend={(text, attachments) => void sendChatMessage(text, attachments)} onStop={stopAllActivity}>
              <QuestionCards />
            </ChatPanel>
          </>
        }
        dock={<RightDock />}
      />
      <KeyboardShortcuts />
    </div>
  );
}
