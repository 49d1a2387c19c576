/*
 * Draws the sidebar's search field, bots and chats, and holds the search text twice. `query`
 * follows each key at once, while `searched` comes after in a transition; it is what the list of
 * chats searches for, and while it is blank the pinned bots and programs show too. Enter and
 * leaving the field both bring `searched` level with `query` first, and then look in the drawn
 * document for the first entry with `data-chat`. The title bar and the stage are there on a
 * desktop only.
 */
import { Eye, PanelLeftClose, SquarePen, Sparkle } from "lucide-react";
import { startTransition, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { BrandConfig } from "#settings/brand-config.ts";
import { RoomForStage, SidebarStage } from "../../bots/stage/place/SidebarStage.tsx";
import { stagePlace } from "../../bots/stage/place/stage-place.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";
import { searchIsDone } from "./archive-matches.ts";
import { ChatSearchField } from "./ChatSearchField.tsx";
import { chooseBotLater, chooseConversation } from "./choose-conversation.ts";
import { ConversationList } from "./ConversationList.tsx";
import { PinnedBots } from "./PinnedBots.tsx";
import { ProgramsOfOwner } from "./ProgramsOfOwner.tsx";

/** The way between chats and between bots. */
export function LeftSidebar({ onNewChat }: { onNewChat: () => void }) {
  const viewport = useViewport();
  const isDesktop = viewport === "desktop";
  // A phone gets no button to bring the stage back, even while its place is "hidden".
  const isStageHidden = useServiceState(stagePlace, ({ place }) => place === "hidden") && viewport !== "phone";
  const [query, setQuery] = useState("");
  const [searched, setSearched] = useState("");
  const panel = useRef<HTMLDivElement>(null);

  function search(text: string) {
    setQuery(text);
    // Hundreds of chats may hold the letters that come first.
    startTransition(() => setSearched(text));
  }

  function firstEntry() {
    // The key may come before the list is drawn, which still has what was searched for earlier.
    flushSync(() => setSearched(query));
    // Nothing is found where no chat fits, and both callers then do nothing.
    return panel.current?.querySelector<HTMLElement>("[data-chat]");
  }

  async function openFirst() {
    // `searchIsDone` hands out the promise of the search that began last, so the list must have
    // the whole query before it is asked.
    flushSync(() => setSearched(query));
    await searchIsDone();
    // This is the `firstEntry` of the render in which Enter was pressed: it sets the list to the
    // text as it stood then, also if the owner typed on during the wait.
    firstEntry()?.click();
  }

  return (
    <div ref={panel} className="flex min-h-0 flex-1 flex-col">
      {isDesktop && (
        <div className="flex h-bar shrink-0 items-center gap-2 border-b border-line pr-2 pl-4">
          <Sparkle aria-hidden className="fill-accent text-accent" />
          <span className="flex-1 truncate font-semibold">{BrandConfig.studioName}</span>
          <IconButton icon={PanelLeftClose} label="Collapse Left Sidebar" onClick={() => frameLayout.setSidebarCollapsed(true)} />
        </div>
      )}
      {isDesktop && <SidebarStage />}
      <div className="flex flex-col gap-2 p-2">
        <div className="flex gap-2">
          <Button icon={SquarePen} onClick={onNewChat} className="flex-1">
            New chat
          </Button>
          {isStageHidden && <IconButton icon={Eye} label="Show the stage" onClick={() => stagePlace.put("sidebar")} />}
        </div>
        <ChatSearchField
          query={query}
          onChange={search}
          onSubmit={() => void openFirst()}
          onLeave={() => firstEntry()?.focus()}
        />
      </div>
      {!searched.trim() && (
        <>
          <PinnedBots onChoose={chooseBotLater} />
          <ProgramsOfOwner />
        </>
      )}
      <ConversationList query={searched} onOpen={chooseConversation} />
      {isDesktop && <RoomForStage />}
    </div>
  );
}
