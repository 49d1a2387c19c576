import { ArrowDown } from "lucide-react";
import { useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState, type Ref } from "react";
import { hiddenPromptEnding } from "#common/search/conversation-match.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { MessageRow } from "../message/MessageRow.tsx";
import { EarlierMessages } from "./EarlierMessages.tsx";
import { messageToShow, newestMessage } from "./message-to-show.ts";
import { OlderMessages } from "./older-messages.ts";
import { ReplyAnnouncer } from "./ReplyAnnouncer.tsx";
import { useScrollPin } from "./use-scroll-pin.ts";

/** By the owner's choice; the studio's own for any other. */
const fonts: Record<string, string> = { serif: "font-serif", mono: "font-mono" };
const pageSize = 20;
const nearTopPx = 120;
/** From here on, coming back to the end lets go of the messages that were drawn on the way up. */
const farFromEndPx = 645;

export interface MessageListHandle {
  scrollToEnd: () => void;
}

/** Draws the newest messages, and earlier ones as the owner scrolls up to them, back to the first of the archive. */
export function MessageList({ sessionId, ref }: { sessionId: string; ref: Ref<MessageListHandle> }) {
  const session = useServiceState(chatStore, ({ sessions }) => sessions.find(({ id }) => id === sessionId));
  const settings = useServiceState(currentSettings);
  const [archive] = useState(() => new OlderMessages(sessionId));
  const older = useServiceState(archive);
  const { area, isAway, scrollTo, scrollToEnd, scrollToElement, followScroll } = useScrollPin();
  const wasFar = useRef(false);
  /** Keeps what the owner looks at in its place when rows appear above it. */
  const heightBelow = useRef<number | null>(null);
  useImperativeHandle(ref, () => ({ scrollToEnd }), [scrollToEnd]);
  useLayoutEffect(() => archive.follow(), [archive]);

  const messages = [...older.messages, ...(session?.messages ?? [])].filter(isForOwner).filter(isOfUse);
  const mostHidden = Math.max(0, messages.length - pageSize);
  // Counted from the start: a new message must not push out the one that the owner reads.
  const [hidden, setHidden] = useState(mostHidden);
  const hiddenCount = Math.min(hidden, mostHidden);
  const wantedId = useServiceState(messageToShow, (wanted) => (wanted?.sessionId === sessionId ? wanted.messageId : ""));
  const wantedAt = messages.findIndex(({ id }) => id === wantedId);
  if (wantedAt >= 0 && wantedAt < hiddenCount) setHidden(Math.max(0, wantedAt - pageSize / 2));
  // What was found in the archive may stand long before what is here. Nothing on the way there is drawn.
  const isSought = wantedId !== "" && wantedId !== newestMessage && wantedAt < 0 && session?.messages !== undefined && older.hasMore && older.status !== "failed";
  if (isSought && hidden !== Infinity) setHidden(Infinity);
  const hasEarlier = hiddenCount > 0 || older.hasMore;

  function holdPlace() {
    if (!area.current) return;
    const { scrollHeight, scrollTop } = area.current;
    // Most browsers do it themselves, and better in the middle of a scroll, but none at the very top.
    const isHeld = scrollTop > 0 && CSS.supports("overflow-anchor", "auto");
    heightBelow.current = isHeld ? null : scrollHeight - scrollTop;
  }

  async function showEarlier() {
    if (hiddenCount === 0) return archive.load(pageSize, holdPlace);
    holdPlace();
    setHidden(Math.max(0, hiddenCount - pageSize));
  }

  async function showEarlierByButton() {
    await showEarlier();
    // The button goes with the first message of all.
    if (document.activeElement === document.body) area.current?.focus({ preventScroll: true });
  }

  function showEarlierByItself() {
    if (hasEarlier && older.status === "ready") void showEarlier();
  }

  const settle = useEffectEvent(() => {
    const list = area.current;
    if (!list) return;
    if (heightBelow.current !== null) scrollTo(list.scrollHeight - heightBelow.current);
    heightBelow.current = null;
    // Short messages may leave nothing to scroll.
    if (list.scrollHeight < list.clientHeight + nearTopPx) showEarlierByItself();
  });
  useLayoutEffect(() => settle(), [hiddenCount, older.messages.length]);

  const seekWanted = useEffectEvent(() => {
    if (isSought && older.status === "ready") void archive.load(10 * pageSize, () => {});
  });
  useLayoutEffect(() => seekWanted(), [isSought, older]);

  const showWanted = useEffectEvent(() => {
    if (wantedId === newestMessage) {
      messageToShow.update(null);
      return scrollToEnd();
    }
    const message = [...(area.current?.querySelectorAll<HTMLElement>("[data-message]") ?? [])]
      .find(({ dataset }) => dataset["message"] === wantedId);
    if (!message) return;
    messageToShow.update(null);
    scrollToElement(message);
    message.classList.add("animate-found");
    message.addEventListener("animationend", () => message.classList.remove("animate-found"), { once: true });
  });
  const isWantedHere = wantedAt >= 0;
  useLayoutEffect(() => showWanted(), [wantedId, isWantedHere]);

  function onScroll() {
    const { isPinned, distanceFromBottom, scrollTop } = followScroll();
    if (distanceFromBottom > farFromEndPx) wasFar.current = true;
    if (isPinned && wasFar.current) {
      wasFar.current = false;
      setHidden(mostHidden);
    } else if (!isPinned && scrollTop < nearTopPx) {
      showEarlierByItself();
    }
  }

  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ScrollArea ref={area} label="Messages" onScroll={onScroll} className="bg-pane pr-scroll-4 pl-4">
        <div className={`mx-auto flex max-w-[860px] flex-col gap-3 pt-6 pb-4 ${fonts[settings.chatFontFamily ?? ""] ?? ""}`}>
          {hasEarlier && <EarlierMessages status={older.status} onShow={() => void showEarlierByButton()} />}
          {messages.slice(hiddenCount).map((message) => (
            <MessageRow key={message.id} message={message} settings={settings} />
          ))}
        </div>
      </ScrollArea>
      <div aria-hidden className="pointer-events-none absolute right-3 bottom-0 left-0 h-4 bg-linear-to-t from-pane" />
      <ReplyAnnouncer message={messages.at(-1)} />
      {isAway && (
        <IconButton
          icon={ArrowDown}
          label="Go to the newest message"
          kind="secondary"
          onClick={scrollToEnd}
          className="absolute! bottom-3 z-1 left-1/2 -translate-x-1/2 rounded-full! bg-hover! shadow-menu"
        />
      )}
    </div>
  );
}

/** Once he has written something, the welcome only stands in his way. */
function isOfUse({ id }: ChatMessage, _place: number, { length }: readonly ChatMessage[]): boolean {
  return length === 1 || !id.endsWith("_welcome");
}

function isForOwner({ id }: ChatMessage): boolean {
  return !id.endsWith(hiddenPromptEnding);
}
