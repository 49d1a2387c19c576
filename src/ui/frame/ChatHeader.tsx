/*
 * Draws the bar above the chat, with its title, the choice of project and the buttons at the
 * right. The viewport class and whether this is a paired phone decide which parts appear. The
 * title comes from the phone's tab, else from the bot, else from the brand's assistant name, with
 * the chat's own title below it. The larger parts are imported on demand from one module.
 */
import { LayoutGrid, Menu } from "lucide-react";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { withoutUnknownSign } from "../bots/stage/bot-sign.ts";
import { useViewportClass } from "../chat/mobile/viewport-class.ts";
import { BotIcon } from "../chat/sidebar/BotIcon.tsx";
import { ChatsButton } from "../chat/sidebar/ChatsButton.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { laterScreen } from "../kit/later-screen.tsx";
import { frameLayout } from "./frame-layout.ts";
import { DockButton, SettingsButton, SwapPanesButton } from "./header-buttons.tsx";
import { useChatBot } from "./use-chat-bot.ts";

/**
 * Called by each part below, yet the module is loaded only once: a repeated import() gives the
 * same one.
 */
const parts = () => import("./header-parts.ts");
const ProjectChoice = laterScreen(async () => (await parts()).ProjectChoice);
const HomeProjectChoice = laterScreen(async () => (await parts()).HomeProjectChoice);
const SpendPill = laterScreen(async () => (await parts()).SpendPill);
/**
 * The empty stretch fills the bar until the real one is there. Without it the dock button would
 * jump, for on a tablet no other stretch is drawn unless it is a paired one.
 */
const TabletTopBar = laterScreen(async () => (await parts()).TabletTopBar, <span className="flex-1" />);
// Keeps its place, and with it that of its neighbours.
const QuickSwitcherMenu = laterScreen(async () => (await parts()).QuickSwitcherMenu, <IconButton icon={LayoutGrid} label="Go to" disabled />);

/**
 * The chat has no title of its own here, so that the heading falls through to the bot's name.
 */
const phoneTitles = { chat: undefined, map: "Map", bots: "Active Swarm Roster", system: "System", cockpit: "Your computer" };

/** Who the owner talks to, about what and for which company; at the right, what else can be opened. */
export function ChatHeader() {
  const { isMobile, isTablet, isDesktop } = useViewportClass();
  const phoneTitle = useServiceState(frameLayout, ({ phoneTab }) => phoneTitles[phoneTab]);
  const bot = useChatBot();
  // Empty when no chat is active, when it is untitled, or when it repeats the bot: for a bot with
  // icon "🦊" and name "Fox" the title "🦊 Fox" gives "". The second line of the heading is then
  // left out.
  const chatTitle = useServiceState(chatStore, ({ sessions, activeSessionId }) => {
    const chat = sessions.find(({ id }) => id === activeSessionId);
    const title = chat && !chat.isUntitled ? chat.title.trim() : "";
    // Many a title only names the bot once more.
    return bot && title === `${bot.icon} ${bot.name}` ? "" : withoutUnknownSign(title);
  });
  // Projects and pages stand on the computer that works for it.
  const isGuest = isPairedPhone();
  // There the chat isn't on screen.
  const title = isMobile || isGuest ? phoneTitle : undefined;

  // A title means that another view covers the chat, so the bot's icon, the chat's title and the
  // choice of project go, except that an unpaired tablet keeps its own bar. A paired phone gets
  // the home's project choice and the settings, but no dock button.
  return (
    <div className="@container flex h-full items-center gap-1 px-2">
      {isMobile && <ChatsButton icon={Menu} label="Chats" />}
      <h1 className="flex max-w-3/5 min-w-0 items-center gap-2 px-1 font-medium">
        {bot && !title && <BotIcon bot={bot} isActive />}
        <span className="min-w-0">
          <span className="block truncate">{title ?? bot?.name ?? BrandConfig.assistantName}</span>
          {!title && chatTitle && (
            <span dir="auto" title={chatTitle} className="block truncate text-start text-label font-normal text-soft">
              {chatTitle}
            </span>
          )}
        </span>
      </h1>
      {!isGuest && (isTablet ? <TabletTopBar /> : !title && <ProjectChoice />)}
      {(isGuest || !isTablet) && <span className="flex-1" />}
      {isGuest && !title && <HomeProjectChoice />}
      {isGuest && <SettingsButton />}
      {isDesktop && !isGuest && (
        <>
          <SpendPill />
          <SwapPanesButton />
          <QuickSwitcherMenu />
          <SettingsButton />
        </>
      )}
      {!isGuest && <DockButton />}
    </div>
  );
}
