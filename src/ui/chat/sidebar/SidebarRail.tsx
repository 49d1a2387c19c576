/*
 * Draws the narrow column that offers new chat, search, bots and programs as icons. It keeps no
 * state: the bots and programs are the full sidebar's own components, which `isRail` makes small,
 * and the search button calls `searchChats`, as there is no field here.
 */
import { PanelLeftOpen, Search, SquarePen } from "lucide-react";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { ChatsButton } from "./ChatsButton.tsx";
import { searchChats } from "./ChatSearchField.tsx";
import { chooseBotLater } from "./choose-conversation.ts";
import { PinnedBots } from "./PinnedBots.tsx";
import { ProgramsOfOwner } from "./ProgramsOfOwner.tsx";

/** What is left of the sidebar where it is folded, or the window is small. */
export function SidebarRail({ onNewChat }: { onNewChat: () => void }) {
  // The two parts have no box of their own, so the parent has to be a flex column of limited
  // height. Only then does the lower part fill the rest and scroll by itself.
  return (
    <>
      <div className="flex h-bar shrink-0 items-center justify-center border-b border-line">
        <ChatsButton icon={PanelLeftOpen} label="Expand Left Sidebar" />
      </div>
      <div className="flex min-h-0 flex-1 scrollbar-none flex-col items-center gap-1 overflow-y-auto py-2">
        <IconButton icon={SquarePen} label="New chat" keys="Ctrl Shift O" onClick={onNewChat} />
        <IconButton icon={Search} label="Search" keys="Ctrl K" onClick={searchChats} className="mb-2" />
        <PinnedBots isRail onChoose={chooseBotLater} />
        <ProgramsOfOwner isRail />
      </div>
    </>
  );
}
