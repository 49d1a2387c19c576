/*
 * Draws the chats, joined with those of the home mission, grouped by age or narrowed to what the
 * query finds. The ids in drawn order decide where the arrow keys lead, which entry Tab reaches
 * and whether the list counts as empty. One context menu serves all entries through menuId. Groups
 * are cut into stretches that are drawn near the screen; those with the tab stop, the active chat,
 * the renamed one or the first are held, so that their entries exist when they are focused or
 * scrolled to.
 */
import { useEffect, useRef, useState, type KeyboardEvent, type SyntheticEvent } from "react";
import { flushSync } from "react-dom";
import { wasDeleted } from "#conversation/saving/saved-chats.ts";
import { loadChatSessions } from "#conversation/saving/session-storage.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { laterPart } from "#platform/later-part.ts";
import { isWaitingForDevice } from "#turn/relay/remote-work.ts";
import { turnState } from "#turn/turn-state.ts";
import { listChatsToOpen } from "#workbench/mission/phone/chats-to-open.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import type { PhoneMission } from "#workbench/mission/phone/phone-mission.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useToday } from "../../kit/hooks/use-today.ts";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { ContextMenu } from "../../kit/overlays/ContextMenu.tsx";
import { chatOnItsWay, withChatHere } from "../../phone/open-chat-of-home.ts";
import { archiveSearch, searchArchive } from "./archive-matches.ts";
import { findChats, groupByAge, withoutUnused, type ChatEntry } from "./chat-entries.ts";
import { ConversationEntry } from "./ConversationEntry.tsx";
import { EntriesInSight } from "./EntriesInSight.tsx";
import { chatAt, chatFrom, entriesOf, entryOf } from "./list-entries.ts";
import { RenameField } from "./RenameField.tsx";
import { unseenReplies } from "./unseen-replies.ts";

/**
 * Both modules are imported dynamically and merged into one object, so renaming, deleting and
 * undoing all go through the same managing.use.
 */
const managing = laterPart(async () => ({ ...(await import("#turn/sessions/manage-chats.ts")), ...(await import("./delete-conversation.ts")) }));

interface ConversationListProps {
  /** Blank for all chats. */
  query: string;
  onOpen: (sessionId: string, messageId?: string) => void;
}

const stretchLength = 40;

/** The chats, walked with the arrow keys. */
export function ConversationList({ query, onOpen }: ConversationListProps) {
  const { sessions, activeSessionId, busySessionId, isLoading } = useServiceState(chatStore);
  const archive = useServiceState(archiveSearch);
  const unseen = useServiceState(unseenReplies);
  const withDrafts = useServiceState(turnState, ({ givenBack }) => givenBack);
  const mission = useServiceState(homeMission, (home) => home.mission);
  const comingId = useServiceState(chatOnItsWay);
  const today = useToday();
  const [renamingId, setRenamingId] = useState<string | null>(null);
  const [focusedId, setFocusedId] = useState("");
  const [menuId, setMenuId] = useState("");
  const list = useRef<HTMLDivElement>(null);
  const isSearching = query.trim() !== "";
  // The page itself knows the titles before the chats are there.
  const known = isLoading ? loadChatSessions().filter((chat) => !wasDeleted(chat)) : sessions;
  // The active chat and those with something given back are named here as exceptions, so that
  // withoutUnused keeps them.
  const listed = withoutUnused(withChatsOfHome(known, mission), [activeSessionId, ...withDrafts.map(({ sessionId }) => sessionId)]);
  // A search gives one group, so its results aren't split by age. The matches of the archive
  // arrive later through archiveSearch, and the group is then worked out again.
  const groups = isSearching ? [{ heading: "Found", chats: findChats(listed, query, archive.matches) }] : groupByAge(listed, today);
  const ids = groups.flatMap(({ chats }) => chats.map(({ id }) => id));
  // Exactly one entry is in the tab order. If the focused chat is filtered out by a search, the
  // active one takes its place, and if that is gone too, the first: with ids b and c, focused a
  // and active c, it is c.
  const tabStop = [focusedId, activeSessionId].find((id) => ids.includes(id)) ?? ids[0];

  useEffect(() => searchArchive(query), [query]);
  // Runs when another chat becomes active, not on each draw, so it doesn't pull back an owner who
  // has scrolled away. The entry is there to be found because the stretch of the active chat is
  // held.
  useEffect(() => {
    entryOf(list.current, activeSessionId)?.scrollIntoView({ block: "nearest" });
  }, [activeSessionId]);

  // Held steady, so that the entries aren't drawn again.
  const [open] = useState(() => (id: string, messageId?: string) => void withChatHere(id, () => onOpen(id, messageId)));
  // Made on the first draw and kept, so it sees only the values of that draw; setRenamingId stays
  // the same for the life of the component.
  const [rename] = useState(() => (id: string) => void withChatHere(id, () => setRenamingId(id)));
  // Reads the order from the page and not from ids, which would be those of the first draw here.
  const [remove] = useState(() => (id: string) => {
    // The neighbour has to be found before the deletion takes the entry away. Of a, b and c,
    // deleting b leads to c, and deleting c leads back to b; with a single entry there is no next
    // and nothing is focused.
    const entries = entriesOf(list.current);
    const index = entries.findIndex(({ dataset }) => dataset["chat"] === id);
    const isFocused = entries[index]?.closest("li")?.contains(document.activeElement);
    const next = entries[index + 1] ?? entries[index - 1];
    void withChatHere(id, () => void managing.use(({ deleteConversation }) => deleteConversation(id)));
    // Later than the composer, which takes the focus when another chat opens.
    if (isFocused) requestAnimationFrame(() => next?.focus());
  });

  // Without a title, or with an empty one, the field just closes and the chat keeps its name.
  function endRenaming(id: string, title?: string) {
    setRenamingId(null);
    if (title) void managing.use(({ renameChatSession }) => renameChatSession(id, title));
    // The entry takes the place of the field only with the next draw, so there is nothing to focus
    // before that. The focus of a removed field falls back to the body.
    requestAnimationFrame(() => {
      // Unless the owner has gone on to something else.
      if (document.activeElement?.matches("body, [role='dialog']")) entryOf(list.current, id)?.focus();
    });
  }

  // Tells whether the key led anywhere; onKeyDown leaves the key to the browser if not.
  function moveFocus(from: string, key: string): boolean {
    const target = chatFrom(from, key, ids);
    if (!target) return false;
    // It may be out of sight, and not drawn before it has the focus.
    flushSync(() => setFocusedId(target));
    // The target is now the tab stop, so its stretch is held and flushSync has already drawn it.
    // Without that, an entry far down would not be on the page yet.
    entryOf(list.current, target)?.focus();
    return true;
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Only the button of a chat carries its id. Keys pressed in the title field or on the small
    // buttons of an entry are left alone, so Delete there removes no chat.
    const entry = event.target instanceof HTMLElement && event.target.dataset["chat"] ? event.target : null;
    const id = entry?.dataset["chat"];
    if (!entry || !id) return;
    if (event.key === "F2") rename(id);
    else if (event.key === "Delete") {
      // Held down, it would go through the whole list.
      if (!event.repeat) remove(id);
    } else if (event.key === "z" && (event.ctrlKey || event.metaKey)) void managing.use(({ undoDeletion }) => undoDeletion());
    else if (!moveFocus(id, event.key)) return;
    // Also reached by a repeated Delete, which is swallowed without effect.
    event.preventDefault();
  }

  // Runs in the capture phase, before the event reaches anything inside the list, so menuId names
  // the chat under the pointer by the time an entry of the menu is chosen.
  function noteMenuTarget(event: SyntheticEvent) {
    const id = chatAt(event.target);
    setMenuId(id);
    // No menu for the headings, nor over the field of a title.
    if (!id) event.stopPropagation();
  }

  // While the chats load, nothing is drawn instead of a claim that there are none. A search says
  // that nothing was found only once the archive has been searched too.
  if (ids.length === 0) {
    return !isLoading && (
      <p className="m-auto max-w-full p-4 text-center text-balance wrap-anywhere text-soft">
        {isSearching ? (archive.isSearching ? "Searching…" : `No conversation has “${query.trim()}”.`) : "Your conversations will appear here."}
      </p>
    );
  }
  return (
    <ContextMenu
      entries={[
        { label: "Rename", keys: "F2", onSelect: () => rename(menuId) },
        { label: "Delete", keys: "Del", isDangerous: true, onSelect: () => remove(menuId) },
      ]}
    >
      <ScrollArea
        ref={list}
        inert={isLoading}
        onKeyDown={onKeyDown}
        onFocus={({ target }) => setFocusedId(chatAt(target))}
        onPointerDownCapture={noteMenuTarget}
        onContextMenuCapture={noteMenuTarget}
        className="px-2 pb-2"
      >
        {groups.map(({ heading, chats }, place) => (
          // At midnight "Today" becomes "Yesterday": a new section would lose the click that has drawn it.
          <section key={place} aria-label={heading}>
            <h2 className="px-2 pt-3 pb-1 text-label font-medium text-soft">
              {isSearching ? `${chats.length} found` : heading}
            </h2>
            {inStretches(chats).map((stretch, index) => (
              <EntriesInSight
                key={index}
                count={stretch.length}
                isHeld={stretch.some(({ id }) => id === tabStop || id === renamingId || id === activeSessionId || id === ids[0])}
              >
                {() => stretch.map((chat) =>
                  chat.id === renamingId ? (
                    <li key={chat.id}>
                      <RenameField title={chat.title} onDone={(title) => endRenaming(chat.id, title)} />
                    </li>
                  ) : (
                    <ConversationEntry
                      key={chat.id}
                      {...chat}
                      isActive={chat.id === activeSessionId}
                      isBusy={chat.id === busySessionId || chat.id === comingId || isWaitingForDevice(chat.id)}
                      isUnseen={unseen.includes(chat.id)}
                      isTabStop={chat.id === tabStop}
                      onOpen={open}
                      onRename={rename}
                      onDelete={remove}
                    />
                  ))}
              </EntriesInSight>
            ))}
          </section>
        ))}
      </ScrollArea>
    </ContextMenu>
  );
}

/** A phone has none of those that were begun at its computer, until one is opened. */
function withChatsOfHome(known: readonly ListedChat[], mission: PhoneMission | null): readonly ListedChat[] {
  // A chat known here wins over the home's entry with the same id, so none is listed twice. If the
  // home adds nothing, the given array itself is returned; otherwise a new one is sorted, latest
  // first, and known stays as it was.
  const ofHome = listChatsToOpen(mission).filter(({ id }) => !known.some((chat) => chat.id === id));
  return ofHome.length > 0 ? [...known, ...ofHome].toSorted((one, other) => other.updatedAt - one.updatedAt) : known;
}

/**
 * The last stretch takes what is left: 95 chats give 40, 40 and 15, and no chats give no stretch.
 */
function inStretches(chats: readonly ChatEntry[]): ChatEntry[][] {
  return Array.from({ length: Math.ceil(chats.length / stretchLength) }, (_, index) =>
    chats.slice(index * stretchLength, (index + 1) * stretchLength));
}
